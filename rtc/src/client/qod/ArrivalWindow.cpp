#include "rtc/src/client/qod/ArrivalWindow.h"

#include <algorithm>

namespace rtc::qod {

void ArrivalWindow::advanceTo(uint16_t seq, Ms now) {
    const uint16_t distance = seq - _highest;
    _highest = seq;
    for (uint16_t behind = 1; behind < std::min(distance, Size); ++behind)
        behindHighest(behind).reset();
    behindHighest(0) = now;
    // Left standing, it would silence the gaps just below it when the numbers come round again.
    if (_newestAskedFor && uint16_t(_highest - *_newestAskedFor) >= Size)
        _newestAskedFor.reset();
}

void ArrivalWindow::fill(uint16_t seq, Ms now) {
    if (const uint16_t distance = _highest - seq; distance < Size && !behindHighest(distance))
        behindHighest(distance) = now;
}

std::vector<uint16_t> ArrivalWindow::takeNackList(Ms historyTime, Ms now) {
    uint16_t start = 0;
    for (uint16_t behind = 0; behind < Size; ++behind) {
        if (const auto arrival = behindHighest(behind)) {
            start = behind;
            if (now - *arrival > historyTime)
                break;
        }
    }
    std::vector<uint16_t> missing;
    for (uint16_t behind = start; behind > 0 && missing.size() < QodcInfo::MaxNacks; --behind) {
        if (!behindHighest(behind))
            missing.push_back(_highest - behind);
    }
    if (missing.empty() || (_newestAskedFor && uint16_t(*_newestAskedFor - missing.back()) < Size))
        return {};
    _newestAskedFor = missing.back();
    return missing;
}

} // namespace rtc::qod
