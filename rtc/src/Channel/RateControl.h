#pragma once

#include "rtc/src/Channel/ChannelContext.h"
#include "rtc/src/Channel/PathState.h"

namespace Common::channel {

/// Decides how fast the channel may send. It lowers its target when queueing delay grows or loss rises, and raises it
/// in steps while the path shows neither. In realtime mode it also keeps the pace up, so that probes measure the path,
/// and tells the owner how much to produce. Rates are in kbps.
class RateControl {
public:
    explicit RateControl(const ChannelContext& context) : _context(context) {}

    /// 0 stands for the default. The start rate counts from the next start, the maximum from the next decision.
    void setRate(int start, int maximum);
    /// To be called once the peer is synchronised. False when the delay has run away and the send side must restart.
    [[nodiscard]] bool tick(PathState& path);
    /// The send side has restarted; so will we, at half the target.
    void reset();

    int wantedRate() const { return _wanted; }
    int wantedDataRate() const { return _wantedData; }

private:
    static constexpr int Unlimited = 1 << 20;
    static constexpr int DefaultStart = 8192;

    /// How the minimum rate of realtime mode is chosen.
    enum class State {
        Normal,  ///< the wanted rate: all that is spare goes into probes
        Relaxed, ///< none: the owner doesn't use what it has
        Probing, ///< rising, to see whether the path still carries the wanted rate
    };

    /// From a start to the next reset.
    struct Run {
        Run(int rate, Ticks now)
            : startTime(now), stateTime(now), busyTime(now), minimum(rate), peakPace(rate), peakTime(now) {}

        Ticks startTime;
        State state = State::Normal;
        Ticks stateTime;
        bool hasDecreased = false; ///< in this state
        Ticks busyTime;            ///< when the owner last used nearly all of its data rate
        int minimum;
        double peakPace;
        Ticks peakTime;
        unsigned seenSlot = 0;
        int seenDelay = 0;
        int delayGrowth = 0;
        int hold = 0; ///< slots for which increases are held back
        /// While loss is being answered: the pace and the level count that the answer starts from.
        std::optional<int> lossPace;
        int lossLevelCount = 0;
    };

    void start(PathState& path);
    bool followDelay(const PathState& path);
    void followLoss(const PathState& path);
    int cap(const PathState& path) const;
    void increase(PathState& path);
    int increaseStep(const PathState& path) const;
    void apply(PathState& path);
    void trackUse(const PathState& path);
    void chooseMinimum(const PathState& path);
    void enter(State state);
    void updateDataRate(const PathState& path);
    /// Below this target, loss is not taken for congestion.
    int lowThreshold() const { return _context.isRealtime() ? 256 : 512; }

    const ChannelContext& _context;
    int _start = DefaultStart;
    int _maximum = Unlimited;
    int _target = 0;
    int _wanted = 0;
    int _wantedData = 0;
    std::optional<Run> _run;
};

} // namespace Common::channel
