#include "rtc/src/toolbox/RateWindow.h"

#include <algorithm>

namespace rtc {

void RateWindow::add(int64_t amount, Time now) {
    if (!_start)
        _start = now;
    const int64_t step = std::max<int64_t>((now - *_start) / _step, 0);
    Bucket& bucket = _buckets[step % _buckets.size()];
    if (bucket.step < step)
        bucket = {step, 0};
    if (bucket.step == step)
        bucket.amount += amount;
}

int64_t RateWindow::sum(Time now) const {
    if (!_start)
        return 0;
    const int64_t oldest = (now - *_start) / _step - Steps;
    // The oldest bucket counts by the share of it that is still within the window.
    const double share = 1 - std::chrono::duration<double>((now - *_start) % _step) / _step;
    double total = 0;
    for (const Bucket& bucket : _buckets) {
        if (bucket.step >= oldest)
            total += static_cast<double>(bucket.amount) * (bucket.step == oldest ? share : 1);
    }
    return static_cast<int64_t>(total + 0.5);
}

double RateWindow::perSecond(Time now) const {
    if (!_start)
        return 0;
    const Time span = std::clamp(now - *_start, _step, _step * Steps);
    return static_cast<double>(sum(now)) / std::chrono::duration<double>(span).count();
}

} // namespace rtc
