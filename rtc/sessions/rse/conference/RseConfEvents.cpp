// What the room says, and what the app is told of it.

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/names/UserUri.h"
#include "rtc/sessions/rse/conference/ConfReasons.h"
#include "rtc/sessions/rse/conference/ConfUri.h"
#include "rtc/sessions/rse/conference/RseConf.h"
#include "rtc/src/base64/Base64.h"
#include "rtc/src/toolbox/Setting.h"
#include "rtc/src/zos/Time.h"

using namespace rtc;
using Common::String;

namespace Lumarc {
namespace {

/// Parameters with an array under `listKey`: for each of the `actors` its user URI, and its value under `valueKey`.
Json listOf(const Json& actors, const char* listKey, const char* valueKey) {
    if (!actors.isObject())
        return Json::object();
    Json list = Json::array();
    for (const auto& [userUri, value] : actors.members())
        list.append(Json::object({{MtcConfUserUriKey, userUri}, {valueKey, value.isString() ? value : value.asInt()}}));
    return Json::object({{listKey, list}});
}

/// Null unless the data is Base64 of a JSON object.
Json decodeRoomData(const std::string& data) {
    auto text = decodeBase64(data);
    if (!text)
        text = decodeBase64(data, Base64Alphabet::UrlSafe);
    const Json decoded = Json::parse(text.value_or("")).value_or(Json());
    return decoded.isObject() ? decoded : Json();
}

/// In ms; none unless the present lies within that time.
std::optional<int64_t> timeRemaining(int64_t start, int64_t duration) {
    const int64_t now = Zos_Time() * 1000;
    if (start < 0 || start >= now || duration <= now - start)
        return std::nullopt;
    return duration - (now - start);
}

} // namespace

void RseConf::onReply(VyxEvent type, const Json& reply) {
    _requests.Proc(type == VyxEvent::Error, reply);
    // With these the room client has given the room up, and no event will say so.
    const int64_t error = reply["VyxError"].asInt();
    if (!_hasEnded && (error == VyxKicked || error == VyxNoRoom || error == VyxOffline))
        onLeft(rse::reasonOfLeaving(error));
}

void RseConf::onEvent(VyxEvent type, const Json& event) {
    const Json& actors = event["VyxActor"];
    const MTC_CONF_REASON leaving = rse::reasonOfLeaving(event["VyxError"].asInt());
    switch (type) {
    case VyxEvent::Error:
        if (leaving != MTC_CONF_REASON_LEFT)
            return onLeft(leaving);
        return rseLog.error("OnErrorInd conf<%u> %d %d %s.", _id, int(event["VyxErrorEvt"].asInt()),
                            int(event["VyxError"].asInt()), event["VyxReason"].asString().c_str());
    case VyxEvent::Leave:
        return onLeft(leaving);
    case VyxEvent::ActorsJoined:
        return onActors(MtcConfJoinedNotification, actors, Json::object({{MtcConfUriKey, _uri}}));
    case VyxEvent::ActorsLeft:
        return OnLeavedInd(actors);
    case VyxEvent::Actors:
        return onActors(MtcConfParticipantChangedNotification, actors, {});
    case VyxEvent::Chat:
        return OnChatInd(event["VyxChat"]);
    case VyxEvent::Room:
        if (const Json* room = event.find("VyxRoom"))
            post(MtcConfPropertyChangedNotfication, updateRoom(*room));
        return;
    case VyxEvent::AudioLevels:
        if (actors.isObject())
            post(MtcConfVolumeChangedNotification, listOf(actors, MtcConfPartpVolumeLstKey, MtcConfVolumeKey));
        return;
    case VyxEvent::VideoState:
        return OnVideoStateInd(event);
    case VyxEvent::RenderTags:
        return post(MtcConfRenderTagChangedNotification,
                    listOf(event["VyxRenderTag"], MtcConfPartpVideoTagLstKey, MtcConfRenderTagKey));
    default:
        return;
    }
}

void RseConf::onJoinOk(const Json& reply) {
    Json participants = Json::array();
    for (const auto& [userUri, actor] : reply["VyxActor"].members())
        participants.append(updateParticipant(userUri, actor));

    Json info;
    if (const Json* room = reply.find("VyxRoom")) {
        _props[kRseConfPwdKey] = (*room)["VyxRoomPassword"].asString();
        _props[kRseConfViewModeKey] = String((*room)["VyxRoomMode"].asInt());
        info = updateRoom(*room);
    }
    updateDeliveryUri();
    if (const auto left = timeRemaining(property("start").toLong(-1), property("duration").toLong(0)))
        info.set(MtcConfTimeRemainingKey, *left);
    info.set(MtcConfUriKey, _uri);
    info.set(MtcConfViewModeKey, property(kRseConfViewModeKey).toInt(0));
    info.set(MtcConfQualityGradeKey, property(kRseConfQualityGradeKey).toInt(0));
    info.set(MtcConfVideoSquareKey, property(kRseConfSquareKey) == "1");
    post(MtcConfJoinOkNotification, info.set(MtcConfPartpLstKey, participants));
}

void RseConf::updateDeliveryUri() {
    const std::string ownRealm = Mtc_UserParseUri(_ownUri).value_or(MtcUserUri()).realm;
    _deliveryUri =
        "[username:delivery_" + property(kRseConfNumberKey).str() + "@" + setting("rtc.delivery_host", ownRealm) + "]";
    rseLog.info("updateDeliveryUri to %s", _deliveryUri.c_str());
}

void RseConf::onActors(const char* notification, const Json& actors, const Json& more) {
    for (const auto& [userUri, actor] : actors.members()) {
        Json info = updateParticipant(userUri, actor);
        for (const auto& [key, value] : more.members())
            info.set(key, value);
        post(notification, info);
    }
}

void RseConf::OnLeavedInd(const Json& actors) {
    for (const auto& [userUri, reason] : actors.members()) {
        _participants.erase(userUri);
        post(MtcConfLeavedNotification, Json::object({{MtcConfUserUriKey, userUri}}));
    }
}

void RseConf::OnChatInd(const Json& messages) const {
    if (!messages.isObject())
        return rseLog.error("OnChatInd invalid data.");
    for (const auto& [sender, text] : messages.members()) {
        Json info = Json::object({{MtcConfUserUriKey, sender}});
        const Json data = Json::parse(text.asString()).value_or(Json());
        if (data["type"].isString()) {
            info.set(MtcConfDataTypeKey, data["type"]).set(MtcConfDataContentKey, data["content"].asString());
            post(MtcConfDataReceivedNotification, info);
        } else {
            post(MtcConfTextReceivedNotification, info.set(MtcConfTextKey, text.asString()));
        }
    }
}

void RseConf::OnVideoStateInd(const Json& event) const {
    Json info = listOf(event["VyxActor"], MtcConfPartpVideoStateLstKey, MtcConfVideoStateKey);
    if (const Json& screen = event["VyxRoomScreen"]; screen.isNumber())
        info.set(MtcConfScreenStateKey, screen.asInt());
    post(MtcConfRenderChangedNotification, info);
}

Json RseConf::updateParticipant(const std::string& userUri, const Json& actor) {
    _participants[userUri] = {.roles = uint32_t(actor["VyxActorRoles"].asInt()),
                              .states = uint32_t(actor["VyxActorStates"].asInt()) ^ RseConfPartp::InvertedStates,
                              .nick = actor["VyxActorNick"].asString()};
    return describeParticipant(userUri);
}

Json RseConf::describeParticipant(const String& userUri) const {
    const RseConfPartp& participant = _participants.at(userUri);
    return Json::object({{MtcConfUserUriKey, userUri.str()},
                         {MtcConfDisplayNameKey, participant.nick},
                         {MtcConfStateKey, participant.states},
                         {MtcConfRoleKey, participant.roles}});
}

Json RseConf::updateRoom(const Json& room) {
    Json changes = Json::object();
    if (const Json& title = room["VyxRoomTitle"]; title.isString())
        changes.set(MtcConfTitleKey, title);
    if (const Json& screen = room["VyxRoomScreen"]; screen.isString())
        changes.set(MtcConfScreenUserKey, screen);

    const Json& data = room["VyxRoomData"];
    if (const Json decoded = decodeRoomData(data.asString()); decoded.isObject()) {
        for (const char* name : {MtcConfDataKey, MtcDsrUriKey, MtcDsrPageIdKey})
            SetProp(name, decoded[name], changes);
    } else if (data.isString()) {
        SetProp(MtcConfDataKey, data, changes);
    }
    return changes;
}

void RseConf::SetProp(const std::string& name, const Json& value, Json& changes) {
    const auto before = roomProperty(name);
    const auto now = value.isString() ? std::optional(value.asString()) : std::nullopt;
    if (now == before)
        return;
    if (now) {
        rseLog.info("SetProp %s <%s>:<%s>", before ? "update" : "add", name.c_str(), now->c_str());
        _roomProps[name] = *now;
    } else {
        rseLog.info("SetProp del <%s>", name.c_str());
        _roomProps.erase(name);
    }
    changes.set(name, now.value_or(""));
}

} // namespace Lumarc
