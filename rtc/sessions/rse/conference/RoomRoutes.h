#pragma once

#include "rtc/sessions/rse/conference/RseConfTc.h"

#include <map>
#include <mutex>

namespace rtc::rse {

/// Which transport leads to which room. It is all that the room client's threads see of the conferences.
class RoomRoutes {
public:
    using Transport = Common::Handle<Lumarc::RseConfTc>;

    void add(const std::string& roomId, const Transport& transport) {
        const std::lock_guard lock(_mutex);
        _transports[roomId] = transport;
    }

    void remove(const std::string& roomId) {
        const std::lock_guard lock(_mutex);
        _transports.erase(roomId);
    }

    /// Empty for a room that we are not in.
    Transport find(std::string_view roomId) const {
        const std::lock_guard lock(_mutex);
        const auto found = _transports.find(roomId);
        return found == _transports.end() ? nullptr : found->second;
    }

private:
    mutable std::mutex _mutex;
    std::map<std::string, Transport, std::less<>> _transports;
};

} // namespace rtc::rse
