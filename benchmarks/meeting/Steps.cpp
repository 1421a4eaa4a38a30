#include "benchmarks/meeting/Steps.h"

#include "benchmarks/support/Report.h"
#include "peers/cloud/Cloud.h"
#include "peers/member/process/MemberProcess.h"
#include "rtc/sessions/names/MtcConfNames.h"
#include "rtc/sessions/names/MtcLoginNames.h"
#include "tests/support/TempDir.h"

using peers::MemberProcess;

namespace {

void measure(std::string_view name, const std::function<void()>& step) {
    const bench::Stopwatch watch;
    step();
    bench::report(name, watch.milliseconds(), "ms");
}

} // namespace

void measureSteps() {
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
    measure("meeting.logout", [&] {
        guest->run("logout");
        guest->await(MtcDidLogoutNotification);
    });
}
