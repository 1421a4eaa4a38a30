#include "rtc/src/Common/transport/Peak.h"

#include "Common/Time.h"

namespace Common {

void Peak::record(long long value) {
    std::lock_guard lock(_mutex);
    if (value <= _toBeat)
        return;
    _toBeat = _value = value;
    _timeMs = getCurTimeMs();
    _ticks = getCurTicks();
}

void Peak::publish(Statistics& statistics, const String& key) {
    constexpr unsigned DayMs = 86400000;
    std::lock_guard lock(_mutex);
    if (const unsigned now = getCurTicks(); now - _ticks >= DayMs) {
        _toBeat = _toBeat / 2;
        _ticks = now;
    }
    statistics.set(key, _value);
    statistics.set(key + "Time", formatTime("%04d/%02d/%02d %02d:%02d:%02d:%03d", _timeMs));
}

} // namespace Common
