#include "rtc/sessions/rse/conference/RseConf.h"

#include "rtc/arc/ArcAgents.h"
#include "rtc/external/src/VYX/VYX.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/names/UserUri.h"
#include "rtc/sessions/rsd/Rsd.h"
#include "rtc/sessions/rse/conference/ConfReasons.h"
#include "rtc/sessions/rse/conference/ConfUri.h"
#include "rtc/sessions/rse/conference/Invitations.h"
#include "rtc/src/client/Vyx.h"

using namespace rtc;
using Common::String, Common::StrStrMap;

namespace Lumarc {
namespace {

constexpr char NicknameKey[] = "nickname";

/// The conference may be gone by now, so `info` brings all that is to be told of it.
void onInviteAnswered(Json info, int result, const Reply& reply) {
    const std::string invitee = info[MtcConfUserUriKey].asString();
    if (VYX::VYXIAgent::invite_end(result, reply)) {
        rseLog.info("ConfInviteCallBack ok: %s", invitee.c_str());
        Rsd_EnbLeaveNtfnM(MtcConfInviteOkNotification, 0, info);
        return;
    }
    const String reason = Common::getLastReason();
    rseLog.error("ConfInviteCallBack failed: %s reason:%s.", invitee.c_str(), reason.c_str());
    info.set(MtcConfReasonKey, int(Rse_ConfReasonFromError(reason.view())));
    Rsd_EnbLeaveNtfnM(MtcConfInviteDidFailNotification, 0, info);
}

} // namespace

RseConf::RseConf(Owner& owner, MTC_CONF_ID id, std::string ownUri, const Joiner& joiner, StrStrMap props)
    : _owner(owner), _id(id), _cookie(joiner.cookie), _roles(joiner.roles), _ownUri(std::move(ownUri)),
      _props(std::move(props)), _roomId(property(kRseConfRoomIdKey).str()) {
    if (!joiner.password.empty())
        _props[kRseConfPwdKey] = joiner.password;
    _props.try_emplace(kRseConfPwdKey, rse::defaultPassword());
    _props[NicknameKey] = joiner.nickname.empty() ? Mtc_UserGetId(_ownUri).value_or("") : joiner.nickname;
}

RseConf::~RseConf() {
    if (_transport)
        _transport->TcStop();
    if (!_captureFile.empty())
        Vyx_CloseFile(_captureFile);
}

String RseConf::property(const char* key) const {
    return rse::propertyOf(_props, key);
}

int RseConf::Join() {
    _uri = Rse_ConfUri(_props).value_or("");
    if (_uri.empty())
        return rseLog.failure("Join param invalid uri.");
    _agent = Arc_AcGetAgent(ArcRoom, property(kRseConfAgentKey).view());
    if (!_agent)
        return rseLog.failure("Join create agent.");
    _agent->join_begin(completion(weak_from_this(), _agent, std::bind_front(&RseConf::onJoinAnswered, this)), _roomId,
                       _props);
    rseLog.info("Join conf<%u>.", _id);
    return ZOS_OK;
}

void RseConf::onJoinAnswered(int result, const Reply& reply) {
    if (isLeaving())
        return rseLog.warn("ConfOnJoined invalid %u.", _id);
    String endpoint;
    String ticket;
    StrStrMap roomInfo;
    if (!VYX::VYXIAgent::join_end(result, reply, endpoint, ticket, roomInfo))
        return onJoinFailed(Rse_ConfReasonFromError(Common::getLastReason().view()));

    UpdateInfo(roomInfo);
    _transport = Common::makeHandle<RseConfTc>(_roomId, weak_from_this(), [this](bool connected, const String& reason) {
        if (connected)
            _owner.onConnected(*this);
        else if (_hasEntered)
            Vyx_RecvData(/*isSignal=*/true, _roomId, {}); // what a server says that doesn't know the room
        else
            onJoinFailed(Rse_ConfReasonFromError(reason.view()));
    });
    if (!_transport->TcStart(endpoint, ticket))
        onJoinFailed(MTC_CONF_REASON_SERVER);
}

void RseConf::UpdateInfo(const StrStrMap& roomInfo) {
    for (const auto& [key, value] : roomInfo) {
        rseLog.info("UpdateInfo <%s>:<%s>", key.c_str(), rse::isSecret(key.view()) ? HiddenSecret : value.c_str());
        _props.try_emplace(key, value);
        if (key == "rooId")
            _roomId = value.str();
    }
}

void RseConf::enterRoom() {
    rseLog.info("OnJoinConned conf<%u> join.", _id);
    _hasEntered = true;
    _requests.AddFirst({
        .name = "Join",
        .invoke = [this] { Vyx_Join(_roomId, property(kRseConfPwdKey).str(), property(NicknameKey).str(), _roles); },
        .onFailed = [this](const Json& reply) { onJoinFailed(rse::reasonOfRoomError(reply["VyxError"].asInt())); },
        .onCompleted = [this](const Json& reply) { onJoinOk(reply); },
    });
    _requests.open();
}

void RseConf::onJoinFailed(MTC_CONF_REASON reason) {
    const bool owesLeave = _isLeaving && !_hasEnded;
    end();
    postOutcome(MtcConfJoinDidFailNotification, MTC_CONF_EVENT_JOIN, reason);
    if (owesLeave)
        onLeft(MTC_CONF_REASON_LEFT);
}

int RseConf::Leave() {
    _isLeaving = true;
    rseLog.info("Leave conf<%u>.", _id);
    if (_hasEntered) {
        const auto onAnswer = [this](const Json& reply) { onLeft(rse::reasonOfLeaving(reply["VyxError"].asInt())); };
        _requests.AddFirst({"Vyx_Leave", [this] { Vyx_Leave(_roomId); }, onAnswer, onAnswer});
    } else {
        onLeft(MTC_CONF_REASON_LEFT);
    }

    for (const auto& [userUri, participant] : _participants) {
        if (participant.roles != 0)
            continue;
        rseLog.info("notify cancel conf<%u> to %s.", _id, userUri.c_str());
        _agent->notify_begin(completion(Rsd_Lifetime(), _agent, [](int, const Reply&) {}), _roomId, notice("cancel"),
                             userUri);
    }
    return ZOS_OK;
}

void RseConf::onLeft(MTC_CONF_REASON reason) {
    end();
    postOutcome(MtcConfDidLeaveNotification, MTC_CONF_EVENT_LEAVE, reason, Json::object({{MtcConfUriKey, _uri}}));
}

void RseConf::end() {
    if (std::exchange(_hasEnded, true))
        return;
    _requests.close();
    if (_transport)
        _transport->TcStop();
    _owner.onEnded(*this);
}

int RseConf::Invite(const std::vector<std::string>& userUris) {
    for (const std::string& userUri : userUris)
        _participants.try_emplace(userUri);
    Json everybody = Json::array();
    for (const auto& [userUri, participant] : _participants)
        everybody.append(describeParticipant(userUri));
    StrStrMap invitation = notice("invite");
    invitation[MtcConfPartpLstKey] = everybody.print();

    for (const std::string& userUri : userUris) {
        if (_participants[userUri].roles != 0)
            continue;
        rseLog.info("invite conf<%u> to %s.", _id, userUri.c_str());
        const Json info = identified(Json::object(
            {{MtcConfUriKey, _uri}, {MtcConfEventKey, int(MTC_CONF_EVENT_INVITE)}, {MtcConfUserUriKey, userUri}}));
        _agent->invite_begin(completion(Rsd_Lifetime(), _agent, std::bind_front(onInviteAnswered, info)), _roomId,
                             invitation, userUri);
    }
    return ZOS_OK;
}

StrStrMap RseConf::notice(const char* kind) const {
    StrStrMap notice = _props;
    notice[rse::NoticeKindKey] = kind;
    notice[rse::NoticeSenderKey] = _ownUri;
    return notice;
}

Json RseConf::identified(Json info) const {
    return info.set(MtcConfIdKey, _id).set(MtcConfNumberKey, property(kRseConfNumberKey).toLong(0));
}

void RseConf::post(const char* name, const Json& info) const {
    Rsd_EnbLeaveNtfnM(name, _cookie, identified(info));
}

void RseConf::postOutcome(const char* name, MTC_CONF_EVENT event, MTC_CONF_REASON reason, Json info) const {
    post(name, info.set(MtcConfEventKey, int(event)).set(MtcConfReasonKey, int(reason)));
}

} // namespace Lumarc
