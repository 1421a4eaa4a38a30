#pragma once

#include "rtc/src/client/qod/QodTypes.h"
#include "rtc/src/toolbox/RateWindow.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <array>
#include <optional>

namespace rtc::qod {

/// How long after a packet of sound its copies follow on a lossy link; where one or two are enough, the first of these.
/// Losses come in bursts, which a copy sent at once would hardly outlast. The last one comes later than the jitter
/// buffer waits, and still saves most of the packet.
inline constexpr std::array<Ms, 3> SoundCopiesAfterMs{20, 10, 30};

/// Decides how many copies each packet of sound gets, for either end of a session. Copies hide what a link loses. On a
/// link that has no room for them they fill its queue and keep it full: the sound is late, and what overflows passes
/// for more loss. So there are fewer while reports are late on this way, by a queue that they may have made.
class SoundCopies {
public:
    /// What one end knows of its way to the other.
    struct Link {
        /// Of what was sent lately, before any repair.
        double lossPercent = 0;
        /// In bit/s: what is sent, copies included, and what may be.
        uint32_t sent = 0;
        uint32_t limit = 0;
        /// The newest one; 0 until one is known.
        Ms roundTrip = 0;
        /// Of the newest report, off by the difference between the two clocks.
        Ms transit = 0;
    };

    void onLoss() { _sinceLoss.restart(); }
    /// A packet has been lost lately.
    bool isLossy() const;
    /// To be asked for each packet.
    size_t count(size_t packetLength, const Link& link);

private:
    bool isQueueing(Ms transit);
    /// In bit/s, with the copies.
    double soundRate() const;
    void adaptMost(const Link& link);

    Stopwatch _sinceLoss = Stopwatch::due();
    RateWindow _soundBytes{std::chrono::seconds(2)};
    size_t _last = 0;
    /// As many as the link has shown to bear.
    size_t _most = SoundCopiesAfterMs.size();
    Stopwatch _sinceChange = Stopwatch::due();
    /// At that change.
    Ms _transitBefore = 0;
    /// Of this and of the last period, the newest first.
    std::array<Ms, 2> _leastTransit{INT32_MAX, INT32_MAX};
    Stopwatch _sincePeriod = Stopwatch::due();
    std::optional<Stopwatch> _sinceQueueing;
};

} // namespace rtc::qod
