#include "benchmarks/meeting/Recovery.h"

#include "benchmarks/meeting/Meeting.h"
#include "benchmarks/support/Report.h"

#include <thread>

using namespace std::chrono_literals;

namespace {

constexpr peers::LinkFaults Usual{.delay = 25ms};
constexpr peers::LinkFaults UdpBlocked{.delay = Usual.delay, .blocksDatagrams = true};
constexpr peers::LinkFaults Tunnel{.delay = Usual.delay, .largestPacket = 1280};

/// Late enough for the client and the cloud to check on each other soon, as they do every 30 s.
constexpr auto BeforeTheChange = 28s;
constexpr double WatchedMs = 15'000;
constexpr double PatienceMs = 120'000;
constexpr double GapMs = 500;
/// An older picture is one that has waited somewhere, not the meeting going on.
constexpr double FreshMs = 1000;

/// Finds the end of the last long gap between events.
class Gaps {
public:
    explicit Gaps(double startMs) : _lastMs(startMs) {}

    void note(double timeMs) {
        if (timeMs - _lastMs > GapMs)
            _endMs = timeMs;
        _lastMs = timeMs;
    }
    bool isOpen(double nowMs) const { return nowMs - _lastMs > GapMs; }
    /// 0 when there has been none.
    double endMs() const { return _endMs; }

private:
    double _lastMs;
    double _endMs = 0;
};

/// The time from `usableMs`, when the path could be used, to the end of the last gap in the 15 s that follow, or of one
/// that is still open then. The gaps are looked for from `brokenMs` on.
double recoveryMs(Meeting& meeting, double brokenMs, double usableMs) {
    std::array<std::array<Gaps, 2>, 2> members{{{Gaps(brokenMs), Gaps(brokenMs)}, {Gaps(brokenMs), Gaps(brokenMs)}}};
    const auto isOver = [&](double nowMs) {
        return nowMs - usableMs > WatchedMs && std::ranges::none_of(members, [&](const auto& member) {
                   return member[0].isOpen(nowMs) || member[1].isOpen(nowMs);
               });
    };
    meeting.takeImpressions();
    for (double nowMs = steadyMs(); !isOver(nowMs); nowMs = steadyMs()) {
        if (nowMs - usableMs > PatienceMs)
            throw std::runtime_error("the meeting doesn't go on");
        std::this_thread::sleep_for(20ms);
        const Meeting::Impressions both = meeting.takeImpressions();
        for (size_t index = 0; index < both.size(); ++index) {
            for (const Impression::Picture& picture : both[index].pictures)
                if (picture.ageMs < FreshMs)
                    members[index][0].note(picture.shownMs);
            if (both[index].soundPackets > 0)
                members[index][1].note(both[index].toMs);
        }
    }
    double endMs = usableMs;
    for (const auto& member : members)
        endMs = std::max({endMs, member[0].endMs(), member[1].endMs()});
    return endMs - usableMs;
}

/// In a running meeting, `change` breaks the path and returns when it can be used again.
void measure(const char* name, double goalMs, const std::function<void(Meeting&)>& change) {
    Meeting meeting(Usual);
    meeting.enter();
    meeting.letRun(BeforeTheChange);
    const double brokenMs = steadyMs();
    change(meeting);
    bench::report(std::string("meeting.") + name + ".recovery", recoveryMs(meeting, brokenMs, steadyMs()), "ms",
                  bench::atMost(goalMs));
}

} // namespace

void measureLongOutage() {
    measure("outage25", 1000, [](Meeting& meeting) {
        meeting.link.setCut(true);
        meeting.letRun(25s);
        meeting.link.setCut(false);
    });
}

void measureNewPorts() {
    measure("nat", 3000, [](Meeting& meeting) { meeting.link.renewPorts(/*breaksConnections=*/true); });
}

void measureTcpOnly() {
    measure("tcponly", 3000, [](Meeting& meeting) { meeting.link.setFaults(UdpBlocked); });
    Meeting meeting(UdpBlocked);
    bench::report("meeting.tcponly.first_picture", meeting.enterUntilPictures(), "ms", bench::atMost(3000));
}

void measureTunnel() {
    measure("mtu", 1000, [](Meeting& meeting) { meeting.link.setFaults(Tunnel); });
}
