#include "rtc/media/rate/BitrateModeControl.h"

#include "rtc/media/rate/RateTrace.h"

namespace qivmme {

void BitrateModeControl::enableSaving(bool on, int64_t nowMs) {
    _savingEnabled = on;
    if (!on)
        return;
    _mode = BitrateMode::Full;
    _encoder.setMode(_mode);
    _switchTime = nowMs;
}

void BitrateModeControl::reset() {
    _mode = BitrateMode::Full;
    _switchTime.reset();
    _congestionTime.reset();
}

void BitrateModeControl::trackCongestion(bool rateFell, int64_t nowMs) {
    if (rateFell) {
        if (_mode != BitrateMode::Full)
            switchTo(BitrateMode::Full, "switch to full mode due to congestion", nowMs);
        else if (hasLasted(10'001, nowMs))
            _congestionTime = nowMs;
    } else if (_congestionTime && nowMs - *_congestionTime > 5000) {
        _congestionTime.reset();
        switchTo(BitrateMode::Save, "switch to save mode 5 secs after congestion is gone", nowMs);
    }
}

void BitrateModeControl::trackSufficiency(bool hasEnough, int64_t nowMs) {
    if (hasEnough)
        switchTo(BitrateMode::Save, "switch to save mode after reaching Enough BR", nowMs);
    else if (hasLasted(30'000, nowMs))
        switchTo(BitrateMode::Full, "switch to full mode after 30s in save mode to probe higher BR", nowMs);
}

void BitrateModeControl::switchTo(BitrateMode mode, const char* why, int64_t nowMs) {
    if (_mode == mode)
        return;
    CodingTrace{_traceId}(TraceStateInfo, "%s", why);
    if (request(mode))
        _switchTime = nowMs;
}

void BitrateModeControl::forceSave() {
    request(BitrateMode::Save);
    _mode = BitrateMode::Save;
}

bool BitrateModeControl::request(BitrateMode mode) {
    if (_mode != mode && _encoder.setMode(mode) == 0)
        _mode = mode;
    return _mode == mode;
}

void BitrateModeControl::leaveReducedMode() {
    if (_mode != BitrateMode::Reduced && _mode != BitrateMode::Minimal)
        return;
    if (!_savingEnabled || !request(BitrateMode::Save))
        request(BitrateMode::Full);
}

} // namespace qivmme
