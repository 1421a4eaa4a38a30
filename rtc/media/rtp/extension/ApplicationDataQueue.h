#pragma once

#include "rtc/media/rtp/extension/ExtensionValues.h"

#include <map>

namespace qivmme::rtp {

/// The application items that wait for a packet. A frame's last packet starts a cycle in which each item goes out once,
/// one to a packet and in the order of their subtypes.
class ApplicationDataQueue {
public:
    /// Adds or replaces the item of this subtype, to be sent in `repeatCount` cycles; a count of 0 removes it.
    void set(ApplicationItem item, uint8_t repeatCount, bool sendNow);

    /// The item for the next packet. A send-now item holds all others back until a packet permits it.
    std::optional<ApplicationItem> next(bool marker, bool sendNowPermitted);

private:
    struct Entry {
        rtc::Bytes data;
        uint8_t repeatCount = 0;
        bool sendNow = false;
    };
    /// The subtypes are ordered as signed bytes.
    using Entries = std::map<int8_t, Entry>;

    void movePast(Entries::iterator entry);

    Entries _entries;
    /// None when the cycle has passed the last entry.
    std::optional<int8_t> _position;
    bool _cycleArmed = false;
};

} // namespace qivmme::rtp
