#include "rtc/sessions/rse/conference/Conferences.h"

#include "rtc/arc/ArcAccess.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/names/MtcLoginNames.h"
#include "rtc/sessions/rse/conference/ConfUri.h"
#include "rtc/sessions/rse/conference/Invitations.h"
#include "rtc/src/client/Vyx.h"

using Lumarc::RseConf, Lumarc::RseConfTc;

namespace rtc::rse {
namespace {

VyxSendCb sendBy(std::shared_ptr<RoomRoutes> routes, void (RseConfTc::*send)(ByteSpan), const char* step) {
    return [routes = std::move(routes), send, step](std::string_view roomId, ByteSpan data) {
        if (const RoomRoutes::Transport transport = routes->find(roomId))
            (transport.get()->*send)(data);
        else
            rseLog.warn("%s invalid %s.", step, std::string(roomId).c_str());
        return 0;
    };
}

} // namespace

Conferences::Conferences()
    : _loginOk(Rsd_EnbRegNtfnCb(MtcCliServerLoginOkNotification, [this](const RsdNtfn&) { onLoginOk(); })) {}

Conferences::~Conferences() {
    _conferences.clear();
    if (_ownUri)
        Vyx_Terminate();
}

void Conferences::onLoginOk() {
    // A second start would tear the running room client down.
    if (_ownUri)
        return;
    const auto ownUri = Arc_AcGetAid();
    if (!ownUri)
        return rseLog.error("ConfOnLoginOk no client.");
    if (!startRoomClient(*ownUri))
        return;
    _ownUri = ownUri;
    _invitations.emplace("VYXInvite", onNotice);
    _notices.emplace("VYXNotify", onNotice);
    rseLog.info("ConfOnLoginOk init.");
}

bool Conferences::startRoomClient(const std::string& ownUri) {
    const auto onEvent = [this, weak = weak_from_this()](bool isReply, VyxEvent type, std::string_view text) {
        const auto event = Json::parse(text);
        if (!event)
            return rseLog.error("ConfVyxCb invalid json.");
        rseLog.info("json:%s Len:%zu", withoutSecrets(*event).print().c_str(), text.size());
        performOnMain(weak, [this, isReply, type, event] { onRoomEvent(isReply, type, *event); });
    };
    if (Vyx_Initialize(std::nullopt, onEvent) != 0) {
        rseLog.error("ConfOnLoginOk vyx init.");
        return false;
    }
    if (Vyx_Config(ownUri, std::nullopt, sendBy(_routes, &RseConfTc::TcSendSignal, "ConfVyxSendTcp"),
                   sendBy(_routes, &RseConfTc::TcSendMedia, "ConfVyxSendUdp")) != 0) {
        rseLog.error("ConfOnLoginOk vyx config.");
        Vyx_Terminate();
        return false;
    }
    return true;
}

void Conferences::onRoomEvent(bool isReply, VyxEvent type, const Json& event) {
    const std::string roomId = event["VyxRoomId"].asString();
    const auto conference = occupantOf(roomId);
    if (!conference)
        rseLog.error("ConfVyxCb no conf<%s>.", roomId.c_str());
    else if (isReply)
        conference->onReply(type, event);
    else
        conference->onEvent(type, event);
}

MTC_CONF_ID Conferences::join(const std::string& uri, const RseConf::Joiner& joiner) {
    const auto props = Rse_ConfParseUri(uri);
    if (!props) {
        rseLog.error("ConfJoin invalid uri <%s>.", uriWithoutSecrets(uri).c_str());
        return MTC_CONF_NONE;
    }
    for (const auto& [id, other] : _conferences) {
        if (!other->isLeaving() && other->roomId() == props->at(kRseConfRoomIdKey).view()) {
            rseLog.error("ConfJoin dupicate <%u> for <%s>.", id, uriWithoutSecrets(uri).c_str());
            return MTC_CONF_NONE;
        }
    }
    if (!_ownUri) {
        rseLog.error("Join no client.");
        return MTC_CONF_NONE;
    }

    const MTC_CONF_ID id = _nextId++;
    rseLog.info("ConfJoin conf<%u>.", id);
    const auto conference = std::make_shared<RseConf>(static_cast<Owner&>(*this), id, *_ownUri, joiner, *props);
    if (conference->Join() != ZOS_OK) {
        rseLog.error("ConfJoin failed.");
        return MTC_CONF_NONE;
    }
    _conferences.emplace(id, conference);
    return id;
}

std::shared_ptr<RseConf> Conferences::find(MTC_CONF_ID id) const {
    const auto found = _conferences.find(id);
    return found == _conferences.end() || found->second->isLeaving() ? nullptr : found->second;
}

std::shared_ptr<RseConf> Conferences::occupantOf(const std::string& roomId) const {
    for (const auto& [id, conference] : _conferences) {
        if (conference->hasEntered() && conference->roomId() == roomId)
            return conference;
    }
    return nullptr;
}

void Conferences::onConnected(RseConf& conference) {
    if (const auto occupant = occupantOf(conference.roomId()))
        return rseLog.info("OnJoinConned conf<%u> wait <%u> terminated.", conference.id(), occupant->id());
    _routes->add(conference.roomId(), conference.transport());
    conference.enterRoom();
}

// In a later turn, so that what the room client has said already still finds this conference, and not the next.
void Conferences::onEnded(RseConf& conference) {
    performOnMain(weak_from_this(), [this, id = conference.id()] { remove(id); });
}

void Conferences::remove(MTC_CONF_ID id) {
    rseLog.info("SresPutConf conf<%u>.", id);
    const auto entry = _conferences.extract(id);
    if (!entry || !entry.mapped()->hasEntered())
        return;
    const std::string& roomId = entry.mapped()->roomId();
    _routes->remove(roomId);
    for (const auto& [nextId, next] : _conferences) {
        if (next->roomId() == roomId && next->mayEnter()) {
            rseLog.info("SresPutConf conf<%u> join.", nextId);
            onConnected(*next);
        }
    }
}

} // namespace rtc::rse
