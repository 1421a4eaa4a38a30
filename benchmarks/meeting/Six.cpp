#include "benchmarks/meeting/Six.h"

#include "benchmarks/support/Report.h"
#include "tests/app/road/Phone.h"

#include <ctime>
#include <deque>
#include <fstream>
#include <thread>
#include <unistd.h>

using namespace std::chrono_literals;
using road::Phone;

namespace {

constexpr auto Settling = 5s;
constexpr auto Span = 30s;
/// Below this the pictures count as not arriving. A busy machine alone can halve the camera's 30.
constexpr double LowestFrameRate = 10;

/// User and system time of all its threads.
double processorSeconds(pid_t process) {
    clockid_t clock{};
    timespec time{};
    if (clock_getcpuclockid(process, &clock) != 0 || clock_gettime(clock, &time) != 0)
        throw std::runtime_error("the host's app is gone");
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

double residentMegabytes(pid_t process) {
    double pages = 0;
    double residentPages = 0;
    if (!(std::ifstream("/proc/" + std::to_string(process) + "/statm") >> pages >> residentPages))
        throw std::runtime_error("the host's app is gone");
    return residentPages * double(sysconf(_SC_PAGESIZE)) / 1e6;
}

struct Cost {
    double processorPercent = 0;
    double megabytes = 0;
    double framesPerSecond = 0;
};

Cost costOf(Phone& phone) {
    std::this_thread::sleep_for(Settling);
    phone.takePaintCount();
    const bench::Stopwatch watch;
    const double before = processorSeconds(phone.pid());
    std::this_thread::sleep_for(Span);
    const Cost cost{100 * (processorSeconds(phone.pid()) - before) / watch.seconds(), residentMegabytes(phone.pid()),
                    double(phone.takePaintCount()) / watch.seconds()};
    if (cost.framesPerSecond < LowestFrameRate)
        throw std::runtime_error("the host paints " + std::to_string(cost.framesPerSecond) + " pictures a second");
    return cost;
}

/// A running meeting with all five places taken. Guests are counted as their avatars stand on the host's screen.
class GroupMeeting {
public:
    GroupMeeting() {
        const QStringList telephones = _farSide.service.addFullMeeting();
        host.signIn(peers::sample::Host.telephone, peers::sample::Host.password);
        host.enterTheRoom();
        for (const QString& telephone : telephones) {
            const int number = int(guests.size()) + 1;
            Phone& guest = guests.emplace_back(_farSide, "guest" + std::to_string(number), number);
            guest.signIn(telephone.toStdString(), peers::sample::Guest.password);
            guest.enterTheRoom();
        }
        host.tap("countdownBtn");
        host.awaitText("暂停计时");
        for (Phone& guest : guests)
            guest.awaitPictureAndSpeechOf(host);
    }

    void giveTheFloor(size_t guest) {
        chooseFor(guest, "允许发言");
        guests[guest].awaitText("结束发言");
    }

    void takeTheFloor(size_t guest) {
        chooseFor(guest, "结束发言");
        guests[guest].awaitText("举手发言");
    }

    void openVideo(size_t guest) {
        chooseFor(guest, "查看视频");
        host.awaitText("关闭视频");
    }

    void closeVideo() {
        host.tap("hideVideoBtn");
        host.waitUntil([&] { return !host.sees("关闭视频"); }, "the guest's video to close");
    }

private:
    void chooseFor(size_t guest, const std::string& item) {
        host.tap("avatarBtns_" + std::to_string(guest));
        host.tap(item);
    }

    road::FarSide _farSide;

public:
    Phone host{_farSide, "host", 0};
    std::deque<Phone> guests;
};

} // namespace

// A guest sends a picture only while the host has it open, which is one at a time. All may have the floor at once.
void measureSix() {
    GroupMeeting meeting;
    Phone& host = meeting.host;
    // One after another, since a voice can't be recognised among five.
    for (size_t guest = 0; guest < meeting.guests.size(); ++guest) {
        meeting.giveTheFloor(guest);
        meeting.openVideo(guest);
        host.awaitPictureAndSpeechOf(meeting.guests[guest]);
        host.shot("six-guest" + std::to_string(guest + 1));
        meeting.closeVideo();
        meeting.takeTheFloor(guest);
    }

    for (size_t guest = 0; guest < meeting.guests.size(); ++guest)
        meeting.giveTheFloor(guest);
    host.runInRealTime();
    const Cost withOwnPicture = costOf(host);
    host.shot("six-own");
    meeting.openVideo(0);
    const Cost withGuestsPicture = costOf(host);
    if (!host.showsCameraOf(meeting.guests[0]))
        throw std::runtime_error("the host doesn't show the guest's picture");

    bench::report("meeting.six.cpu", std::max(withOwnPicture.processorPercent, withGuestsPicture.processorPercent), "%",
                  bench::atMost(35));
    bench::report("meeting.six.memory", std::max(withOwnPicture.megabytes, withGuestsPicture.megabytes), "MB",
                  bench::atMost(200));
    // A host who paints fewer pictures than the camera takes has done less than the work that was to be measured.
    bench::report("meeting.six.fps", std::min(withOwnPicture.framesPerSecond, withGuestsPicture.framesPerSecond), "1/s",
                  bench::atLeast(28));
}
