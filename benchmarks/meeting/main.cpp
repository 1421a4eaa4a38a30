// Two whole members meet on the loopback cloud, the guest over a link that can be made bad. A figure is the worse of
// the two directions. docs/meeting.md tells how each is measured.
//
//     bench_meeting [SCENE]...
//
// The scenes are steps, clean, loss5, loss20, narrow, outage10, outage25, nat, tcponly, mtu, six, soak and echo.

#include "benchmarks/meeting/Echo.h"
#include "benchmarks/meeting/Meeting.h"
#include "benchmarks/meeting/Recovery.h"
#include "benchmarks/meeting/Six.h"
#include "benchmarks/meeting/Steps.h"
#include "benchmarks/support/Report.h"
#include "rtc/sessions/names/MtcConfNames.h"
#include "rtc/sessions/names/MtcLoginNames.h"

#include <algorithm>
#include <iostream>

using namespace std::chrono_literals;

namespace {

constexpr auto Settling = 5s;
constexpr auto OneWay = 25ms;
constexpr double PatienceMs = 120'000;
/// An older picture is one that has waited somewhere, not the meeting going on.
constexpr double FreshMs = 1000;
constexpr double FullFrameRate = 27;

using Condition = std::function<bool(const Impression&)>;

double worse(const Meeting::Impressions& both, const std::function<double(const Impression&)>& figure) {
    return std::max(figure(both[0]), figure(both[1]));
}

double percentileOf(const std::vector<double>& samples, double share) {
    if (samples.empty())
        throw std::runtime_error("nothing has arrived");
    return bench::percentile(samples, share);
}

/// The greater of the two medians.
double soundDelayMs(const Meeting& meeting, const Meeting::Impressions& both) {
    return std::max(percentileOf(both[0].soundDelaysMs(meeting.guest.voice), 0.5),
                    percentileOf(both[1].soundDelaysMs(meeting.host.voice), 0.5));
}

double lowerFrameRate(const Meeting::Impressions& both) {
    return std::min(both[0].framesPerSecond(), both[1].framesPerSecond());
}

/// Looks every `step`, until each of the conditions has once been met for each member. Gives the time of that look.
double awaitBoth(Meeting& meeting, std::chrono::milliseconds step, const std::vector<Condition>& conditions) {
    std::array open{conditions, conditions};
    const bench::Stopwatch watch;
    meeting.takeImpressions();
    while (!open[0].empty() || !open[1].empty()) {
        if (watch.milliseconds() > PatienceMs)
            throw std::runtime_error("the meeting doesn't go on");
        std::this_thread::sleep_for(step);
        const Meeting::Impressions both = meeting.takeImpressions();
        for (size_t index = 0; index < both.size(); ++index)
            std::erase_if(open[index], [&](const Condition& isMet) { return isMet(both[index]); });
    }
    return watch.milliseconds();
}

double awaitSoundAndPicture(Meeting& meeting) {
    const auto sees = [](const Impression& one) {
        return !one.pictures.empty() && one.pictures.back().ageMs < FreshMs;
    };
    const auto hears = [](const Impression& one) { return one.soundPackets > 0; };
    return awaitBoth(meeting, 20ms, {sees, hears});
}

void measureClean() {
    Meeting meeting;
    bench::report("meeting.first_picture", meeting.enterUntilPictures(), "ms", bench::atMost(300));
    meeting.letRun(Settling);

    const Meeting::Impressions both = meeting.watch(1min, /*withSound=*/true);
    const auto pictureDelayMs = [&](double share) {
        return worse(both, [&](const Impression& one) { return percentileOf(one.pictureDelaysMs(), share); });
    };
    bench::report("meeting.video.delay_p50", pictureDelayMs(0.5), "ms", bench::atMost(10));
    bench::report("meeting.video.delay_p99", pictureDelayMs(0.99), "ms", bench::atMost(30));
    bench::report("meeting.audio.delay_p50", soundDelayMs(meeting, both), "ms", bench::atMost(120));
    bench::report("meeting.video.fps", lowerFrameRate(both), "1/s", bench::atLeast(29));
    bench::report("meeting.video.frozen", worse(both, &Impression::frozenPercent), "%", bench::atMost(0));
}

struct LossGoals {
    double frozenPercent;
    double concealedPercent;
    double framesPerSecond;
    double soundDelayMs;
};

/// What the repairs cost in delay is printed too, since waiting longer would hide any loss.
void measureLoss(int percent, const LossGoals& goals) {
    Meeting meeting;
    meeting.link.setFaults({.loss = percent / 100., .delay = OneWay});
    meeting.enter();
    awaitSoundAndPicture(meeting);
    meeting.letRun(Settling);
    const Meeting::Impressions both = meeting.watch(1min, /*withSound=*/true);
    const std::string line = "meeting.loss" + std::to_string(percent);
    bench::report(line + ".frozen", worse(both, &Impression::frozenPercent), "%", bench::atMost(goals.frozenPercent));
    bench::report(line + ".concealed", worse(both, &Impression::concealedPercent), "%",
                  bench::atMost(goals.concealedPercent));
    bench::report(line + ".fps", lowerFrameRate(both), "1/s", bench::atLeast(goals.framesPerSecond));
    bench::report(line + ".audio_delay", soundDelayMs(meeting, both), "ms", bench::atMost(goals.soundDelayMs));
}

/// Now and then the key frame of the smaller picture comes late, so a single fall would say little.
void measureNarrow() {
    constexpr int Falls = 3;
    double concealedPercent = 0, frozenPercent = 0, recoveryMs = 0;
    for (int fall = 0; fall < Falls; ++fall) {
        Meeting meeting;
        meeting.link.setFaults({.delay = OneWay});
        meeting.enter();
        meeting.letRun(Settling);
        const int64_t fullWidth = std::ranges::max(meeting.watch(1s), {}, &Impression::width).width;

        meeting.link.setFaults({.delay = OneWay, .rate = 200'000});
        const Meeting::Impressions both = meeting.watch(20s);
        concealedPercent += worse(both, &Impression::concealedPercent) / Falls;
        frozenPercent += worse(both, &Impression::frozenPercent) / Falls;

        meeting.link.setFaults({.delay = OneWay});
        const auto isFull = [&](const Impression& one) {
            return one.width == fullWidth && one.framesPerSecond() >= FullFrameRate;
        };
        recoveryMs = std::max(recoveryMs, awaitBoth(meeting, 1s, {isFull}));
    }
    bench::report("meeting.narrow.concealed", concealedPercent, "%", bench::atMost(5));
    bench::report("meeting.narrow.frozen", frozenPercent, "%", bench::atMost(15));
    bench::report("meeting.narrow.recovery", recoveryMs, "ms", bench::atMost(17'000));
}

void changeTitle(Person& person, const std::string& title) {
    const std::string command = std::string("command ").append(MtcConfCmdChangeTitle).append(" ");
    person.run(command + rtc::Json::object({{MtcConfTitleKey, title}}).print());
}

/// The outage comes at the worst time: the client and the cloud, who check on each other every 30 s, do so early in it.
/// Signalling is busy meanwhile, with ten changes a second for the guest and one request from him.
void measureOutage() {
    Meeting meeting;
    meeting.link.setFaults({.delay = OneWay});
    meeting.enter();
    meeting.letRun(28s);

    meeting.link.setFaults({.loss = 1});
    changeTitle(meeting.guest, "Coffee");
    for (const bench::Stopwatch outage; outage.seconds() < 10; std::this_thread::sleep_for(100ms))
        changeTitle(meeting.host, "Tea at " + std::to_string(outage.seconds()));
    meeting.link.setFaults({.delay = OneWay});
    const bench::Stopwatch sinceReturn;
    bench::report("meeting.outage10.recovery", awaitSoundAndPicture(meeting), "ms", bench::atMost(1000));
    for (Person* person : {&meeting.host, &meeting.guest})
        while (person->await(MtcConfPropertyChangedNotfication)[MtcConfTitleKey] != "Coffee") {
        }
    bench::report("meeting.outage10.signalling", sinceReturn.milliseconds(), "ms", bench::atMost(1000));

    meeting.letRun(15s);
    const Meeting::Impressions both = meeting.watch(2s);
    if (meeting.guest.untaken(MtcLogoutedNotification) + meeting.guest.untaken(MtcConfDidLeaveNotification) > 0 ||
        both[0].pictures.empty() || both[1].pictures.empty())
        throw std::runtime_error("the meeting has not outlasted the outage");
}

struct Holdings {
    double kilobytes = 0;
    double threads = 0;
    double descriptors = 0;
};

/// The least of many looks, since one may catch a camera's picture on its way.
double allocatedKilobytes(Person& person) {
    std::vector<double> looks;
    for (; looks.size() < 50; std::this_thread::sleep_for(7ms)) {
        person.run("report"); // which drops the sound that the member has noted
        looks.push_back(person.run("memory")["kilobytes"].asDouble());
    }
    return std::ranges::min(looks);
}

Holdings holdingsOf(Person& person) {
    const std::filesystem::path process = "/proc/" + std::to_string(person.pid());
    const auto count = [&](const char* folder) {
        return double(std::distance(std::filesystem::directory_iterator(process / folder), {}));
    };
    return {allocatedKilobytes(person), count("task"), count("fd")};
}

void measureSoak() {
    // The allocator counts the free blocks that it keeps for each thread as allocated, so the members do without them.
    setenv("GLIBC_TUNABLES", "glibc.malloc.tcache_count=0", 1);
    Meeting meeting;
    unsetenv("GLIBC_TUNABLES");
    // Without a log server a queue holds the last 257 to 513 lines, and its ups and downs would hide a small leak.
    meeting.host.run("collect");
    meeting.guest.run("collect");
    const auto enterAndLeave = [&](int times) {
        for (int time = 0; time < times; ++time) {
            meeting.enter();
            awaitSoundAndPicture(meeting);
            meeting.leave();
        }
        // Connections and idle threads linger for a while.
        meeting.letRun(20s);
        return std::array{holdingsOf(meeting.host), holdingsOf(meeting.guest)};
    };
    const auto before = enterAndLeave(5);
    auto after = enterAndLeave(45);
    const auto growth = [&](double Holdings::*what) {
        return std::max(after[0].*what - before[0].*what, after[1].*what - before[1].*what);
    };
    // A busy moment may have started a spare RPC processor, which ends after three idle minutes.
    if (growth(&Holdings::threads) > 0) {
        meeting.letRun(3min);
        after = enterAndLeave(0);
    }
    bench::report("meeting.soak.growth.memory", growth(&Holdings::kilobytes), "kB", bench::atMost(60));
    bench::report("meeting.soak.growth.threads", growth(&Holdings::threads), "threads", bench::atMost(0));
    bench::report("meeting.soak.growth.descriptors", growth(&Holdings::descriptors), "descriptors", bench::atMost(0));
}

} // namespace

int main(int argc, char** argv) try {
    // For all members, unless it is set already: the drawn portrait alone is too easy for a narrow link.
    setenv("MIROVO_MEDIA_CAMERA_GRAIN", "true", 0);
    return bench::runScenes(
        argc, argv,
        {{"steps", measureSteps},
         {"clean", measureClean},
         {"loss5",
          [] {
              measureLoss(5, {.frozenPercent = 1, .concealedPercent = 1, .framesPerSecond = 29, .soundDelayMs = 160});
          }},
         {"loss20",
          [] {
              measureLoss(20, {.frozenPercent = 3, .concealedPercent = 2, .framesPerSecond = 27, .soundDelayMs = 175});
          }},
         {"narrow", measureNarrow},
         {"outage10", measureOutage},
         {"outage25", measureLongOutage},
         {"nat", measureNewPorts},
         {"tcponly", measureTcpOnly},
         {"mtu", measureTunnel},
         {"six", measureSix},
         {"soak", measureSoak},
         {"echo", measureEcho}});
} catch (const std::exception& failure) {
    std::cerr << "bench_meeting: " << failure.what() << '\n';
    return 1;
}
