#pragma once

#include "peers/cloud/rooms/RoomHost.h"
#include "peers/cloud/services/Services.h"
#include "rtc/external/src/VYX/VYX.h"

namespace peers {

/// The cloud's conferences: it serves the entry "#VYXE" and each room's own object "#VYXI/<number>". A conference
/// lasts, also an empty one, until it is closed here. Any thread may use it. A `member` is a whole user URI.
class RoomService final : public CloudService<Common::Serves<VYX::VYXEServer, VYX::VYXIServer>> {
public:
    RoomService(const Handle<CloudState>& state, MediaService& media);
    /// Before the media service goes. Later joins are refused.
    void shutDown();

    /// Its members hear that it is over, and nobody finds it any more.
    void close(long long number);
    void kick(long long number, const std::string& member);
    /// Those who are in the room now.
    std::vector<std::string> members(long long number);
    /// As it was created with; empty for an unknown number.
    StrStrMap properties(long long number);

    /// Loss, delay and a narrow link for that member's media, and refusals or silence for its signalling.
    void setFaults(const std::string& member, const RoomFaults& faults) { _host->setFaults(member, faults); }
    /// The member's way to its rooms is cut until this is set back; the signalling then catches up.
    void setOutage(const std::string& member, bool isOut) { _host->setOutage(member, isOut); }

private:
    bool create(const Call& call, const Common::StrSet&, const StrStrMap& props, long long& number, String& roomId,
                String& agent) override;
    bool query(const Call& call, const long long& number, String& roomId, String& agent, StrStrMap& props) override;
    bool join(const Call& call, const String& roomId, const StrStrMap& props, String& endpoint, String& ticket,
              StrStrMap& roomInfo) override;
    bool invite(const Call& call, const String& roomId, const StrStrMap& notice, const String& userUri) override;
    bool notify(const Call& call, const String& roomId, const StrStrMap& notice, const String& userUri) override;

    /// Throws unless the room exists and `props` has its password.
    const StrStrMap& unlock(const String& roomId, const StrStrMap& props) const;
    void passOn(const Call& call, const char* message, StrStrMap notice, const String& userUri) const;

    std::unique_ptr<RoomHost> _host;
    /// The properties of each, by room id. The state's lock guards them.
    std::map<String, StrStrMap> _rooms;
    long long _lastNumber = 10'000'000;
};

} // namespace peers
