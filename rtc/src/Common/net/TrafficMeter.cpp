#include "rtc/src/Common/net/TrafficMeter.h"

namespace Common {

void TrafficMeter::Counter::update() {
    if (const long long fresh = total - rated; fresh > 0) {
        rate.add(static_cast<int>(fresh));
        rated += fresh;
    }
}

void TrafficMeter::update() {
    const std::lock_guard lock(_mutex);
    _bytes.update();
    _packets.update();
}

double TrafficMeter::kbps() {
    const std::lock_guard lock(_mutex);
    return static_cast<double>(_bytes.rate.getRate().perSecond) * 8 / 1000;
}

long long TrafficMeter::packetsPerSecond() {
    const std::lock_guard lock(_mutex);
    return _packets.rate.getRate().perSecond;
}

} // namespace Common
