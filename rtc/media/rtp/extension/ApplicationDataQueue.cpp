#include "rtc/media/rtp/extension/ApplicationDataQueue.h"

#include <algorithm>

namespace qivmme::rtp {

void ApplicationDataQueue::set(ApplicationItem item, uint8_t repeatCount, bool sendNow) {
    const auto key = static_cast<int8_t>(item.subtype);
    if (repeatCount > 0) {
        _entries[key] = {std::move(item.data), repeatCount, sendNow};
    } else if (const auto entry = _entries.find(key); entry != _entries.end()) {
        if (_position == key)
            movePast(entry);
        _entries.erase(entry);
    }
}

std::optional<ApplicationItem> ApplicationDataQueue::next(bool marker, bool sendNowPermitted) {
    _cycleArmed |= marker;
    if (_entries.empty())
        return {};

    auto entry = std::ranges::find_if(_entries, [](const auto& held) { return held.second.sendNow; });
    if (entry != _entries.end()) {
        if (!sendNowPermitted)
            return {};
        entry->second.sendNow = false;
    } else if (_position) {
        entry = _entries.find(*_position);
    } else if (_cycleArmed) {
        _cycleArmed = false;
        entry = _entries.begin();
    } else {
        return {};
    }

    ApplicationItem item{static_cast<uint8_t>(entry->first), entry->second.data};
    movePast(entry);
    if (--entry->second.repeatCount == 0)
        _entries.erase(entry);
    return item;
}

void ApplicationDataQueue::movePast(Entries::iterator entry) {
    _position = ++entry == _entries.end() ? std::nullopt : std::optional(entry->first);
}

} // namespace qivmme::rtp
