#pragma once

#include "rtc/media/rate/SendOptimizerHost.h"

#include <optional>

namespace qivmme {

/// Moves the encoder between its bit-rate modes. It saves once the picture has enough, and spends in full while the
/// path is congested or is to be probed for more. It is given the time and has no lock.
class BitrateModeControl {
public:
    BitrateModeControl(int traceId, OptimizedEncoder& encoder) : _traceId(traceId), _encoder(encoder) {}

    BitrateMode mode() const { return _mode; }
    bool savingEnabled() const { return _savingEnabled; }
    /// Switching it on begins with the full mode.
    void enableSaving(bool on, int64_t nowMs);
    /// All but the switch.
    void reset();

    /// With every new allowed rate, while saving is enabled.
    void trackCongestion(bool rateFell, int64_t nowMs);
    void trackSufficiency(bool hasEnough, int64_t nowMs);

    /// Whatever the encoder answers.
    void forceSave();
    /// False when the encoder refuses.
    bool request(BitrateMode mode);
    void leaveReducedMode();

private:
    void switchTo(BitrateMode mode, const char* why, int64_t nowMs);
    bool hasLasted(int64_t ms, int64_t nowMs) const { return !_switchTime || nowMs - *_switchTime >= ms; }

    const int _traceId;
    OptimizedEncoder& _encoder;
    bool _savingEnabled = true;
    BitrateMode _mode = BitrateMode::Full;
    std::optional<int64_t> _switchTime;
    std::optional<int64_t> _congestionTime;
};

} // namespace qivmme
