#pragma once

#include "rtc/src/client/qod/DelayDetector.h"

namespace rtc::qod {

/// Estimates what can be received: it grows slowly while the link is not overused, and falls to a little below the
/// incoming rate when it is.
class ReceiveRateController {
public:
    /// For every packet. An overuse is remembered until the next estimate.
    void input(LinkUse use, uint32_t incomingBps, Ms now);
    /// For every report, once it is initialised.
    uint32_t UpdateBandwidthEstimate(uint32_t rttMs, Ms now);

    /// True from the first overuse, or a second after packets began to arrive.
    bool initialized() const { return _initialized; }
    uint32_t estimate() const { return _bps; }
    bool isNearLimit() const { return _region != Region::MaxUnknown; }
    /// From 1 to 5, renewed once a second; 0 before the first estimate.
    uint32_t level() const { return _level; }

private:
    enum class State { Hold, Increase, Decrease };
    enum class Region { NearMax, AboveMax, MaxUnknown };

    static constexpr uint32_t MinBps = 10'000;
    static constexpr uint32_t MaxBps = 30'000'000;

    uint32_t ChangeBitRate(uint32_t rttMs, Ms now);
    void changeState();
    uint32_t decreased();
    uint32_t increased(uint32_t elapsed);
    double RateIncreaseFactor(uint32_t elapsed) const;
    float maxDeviationKbps() const;
    void enterRegion(Region region);

    bool _initialized = false;
    std::optional<Ms> _firstIncomingTime;
    uint32_t _maxIncomingBps = 0;

    bool _hasInput = false;
    LinkUse _use = LinkUse::Normal;
    uint32_t _incomingBps = 0;

    uint32_t _bps = MaxBps;
    State _state = State::Increase;
    Region _region = Region::MaxUnknown;
    float _decreaseFactor = 0.9f;
    std::optional<Ms> _lastChange;
    uint32_t _maxHoldBps = 0;
    float _slowRtt = 0;
    float _fastRtt = 0;

    /// The link's limit as the decreases have shown it, and its variance relative to it.
    std::optional<float> _averageMaxKbps;
    float _maxVariance = 0.4f;
    uint32_t _averageDecreaseBps = 0;
    /// The share of the steps that were decreases.
    double _recentDecreases = 0;
    double _longTermDecreases = 0.002;
    bool _hasDecreased = false;

    uint32_t _level = 0;
    std::optional<Ms> _lastLevelTime;
};

} // namespace rtc::qod
