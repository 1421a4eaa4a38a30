// Two whole members, each in a process of its own, on the loopback cloud: how long the steps into a meeting take, and
// what picture arrives once it has settled.

#include "benchmarks/support/Report.h"
#include "peers/cloud/Cloud.h"
#include "peers/member/process/MemberProcess.h"
#include "rtc/sessions/names/MtcConfNames.h"
#include "rtc/sessions/names/MtcLoginNames.h"
#include "tests/support/TempDir.h"

#include <thread>

using namespace std::chrono_literals;
using peers::MemberProcess, rtc::Json;

namespace {

void measure(std::string_view name, const std::function<void()>& step) {
    const bench::Stopwatch watch;
    step();
    bench::report(name, watch.milliseconds(), "ms");
}

Json lookAtHost(MemberProcess& guest) {
    return guest.run("report")["sees"]["host"];
}

void awaitPicture(MemberProcess& guest) {
    for (const bench::Stopwatch watch; lookAtHost(guest)["recognised"].asInt() == 0;
         std::this_thread::sleep_for(10ms)) {
        if (watch.seconds() > 30)
            throw std::runtime_error("no picture arrived");
    }
}

void measurePicture(MemberProcess& guest) {
    std::this_thread::sleep_for(5s);
    Json seen = lookAtHost(guest);
    const bench::Stopwatch watch;
    int64_t frames = 0;
    std::vector<double> ages;
    while (watch.seconds() < 5) {
        std::this_thread::sleep_for(250ms);
        if (const Json look = lookAtHost(guest); look["recognised"].asInt() > 0) {
            seen = look;
            frames += look["frames"].asInt();
            ages.push_back(look["ageMs"].asDouble());
        }
    }
    if (ages.empty())
        throw std::runtime_error("the picture has stopped");
    bench::report("meeting.picture_rate", double(frames) / watch.seconds(), "frames/s");
    bench::report("meeting.picture_width", seen["width"].asDouble(), "pixels");
    bench::report("meeting.camera_to_screen", bench::percentile(ages, 0.5), "ms");
}

} // namespace

int main() {
    const support::TempDir folder;
    const peers::Cloud cloud;
    MemberProcess host({"host", folder / "host", cloud.serverAddress().str()});
    host.run("login host secret");
    host.await(MtcLoginOkNotification);
    host.run("create");
    const std::string meet = "meet " + host.await(MtcConfCreateOkNotification)[MtcConfNumberKey].print();
    host.run(meet);
    host.await(MtcConfJoinOkNotification);

    std::optional<MemberProcess> guest;
    measure("meeting.process_start", [&] {
        guest.emplace(MemberProcess::Options{"guest", folder / "guest", cloud.serverAddress().str()});
        guest->run("report");
    });
    measure("meeting.login", [&] {
        measure("meeting.login_call", [&] { guest->run("login guest secret"); });
        guest->await(MtcLoginOkNotification);
    });
    measure("meeting.query_and_join", [&] {
        guest->run(meet);
        guest->await(MtcConfJoinOkNotification);
    });
    measure("meeting.first_picture", [&] { awaitPicture(*guest); });
    measurePicture(*guest);
    measure("meeting.logout", [&] {
        guest->run("logout");
        guest->await(MtcDidLogoutNotification);
    });
}
