#pragma once

#include "rtc/src/client/qod/QodTypes.h"

#include <map>

namespace rtc::qod {

/// The newest WAD that was sent of each application type, until the peer has acknowledged it.
class WadStore {
public:
    /// Numbers the message, which replaces the one before it.
    Wad add(uint16_t appType, ByteSpan data, Ms now) {
        const auto [place, isFirst] = _entries.try_emplace(appType);
        const uint16_t seq = isFirst ? 0 : place->second.wad.seq + 1;
        place->second = {{appType, seq, Bytes(data.begin(), data.end())}, now};
        return place->second.wad;
    }

    void acknowledge(const WadAck& ack) {
        if (const auto found = _entries.find(ack.appType); found != _entries.end() && found->second.wad.seq == ack.seq)
            found->second.sentTime.reset();
    }

    /// Those that have waited for longer than `timeout`; their wait begins anew.
    std::vector<Wad> takeOverdue(Ms timeout, Ms now) {
        std::vector<Wad> overdue;
        for (auto& [appType, entry] : _entries) {
            if (entry.sentTime && now - *entry.sentTime > timeout) {
                entry.sentTime = now;
                overdue.push_back(entry.wad);
            }
        }
        return overdue;
    }

private:
    struct Entry {
        Wad wad;
        /// None once it is acknowledged.
        std::optional<Ms> sentTime;
    };

    std::map<uint16_t, Entry> _entries;
};

} // namespace rtc::qod
