#pragma once

#include "rtc/sessions/rsd/MainThread.h"
#include "rtc/sessions/rsd/Rsd.h"
#include "rtc/sessions/rse/conference/RoomRoutes.h"
#include "rtc/sessions/rse/conference/RseConf.h"

namespace rtc::rse {

/// The conferences of one client, and the room client that they share, which it starts at the login. The room client
/// knows a room by its id, so of two conferences of one room the second stays outside until the first is gone.
/// It lives on the main thread.
class Conferences final : public std::enable_shared_from_this<Conferences>, private Lumarc::RseConf::Owner {
public:
    Conferences();
    ~Conferences();

    MTC_CONF_ID join(const std::string& uri, const Lumarc::RseConf::Joiner& joiner);
    /// Null also for one that is leaving.
    std::shared_ptr<Lumarc::RseConf> find(MTC_CONF_ID id) const;

private:
    void onLoginOk();
    bool startRoomClient(const std::string& ownUri);
    void onRoomEvent(bool isReply, VyxEvent type, const Json& event);

    void onConnected(Lumarc::RseConf& conference) override;
    void onEnded(Lumarc::RseConf& conference) override;
    void remove(MTC_CONF_ID id);
    /// The conference that the room client has been told of; null when there is none.
    std::shared_ptr<Lumarc::RseConf> occupantOf(const std::string& roomId) const;

    std::map<MTC_CONF_ID, std::shared_ptr<Lumarc::RseConf>> _conferences;
    MTC_CONF_ID _nextId = 0x2000000;
    const std::shared_ptr<RoomRoutes> _routes = std::make_shared<RoomRoutes>();

    const RSD_SUBSCRIPTION _loginOk;
    /// Ours, once the room client runs.
    std::optional<std::string> _ownUri;
    std::optional<MessageSubscription> _invitations;
    std::optional<MessageSubscription> _notices;
};

} // namespace rtc::rse
