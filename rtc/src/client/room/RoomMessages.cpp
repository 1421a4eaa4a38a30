#include "rtc/src/client/room/RoomMessages.h"

#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/client/signalling/Events.h"
#include "rtc/src/client/signalling/Replies.h"

namespace vyx {

void RoomMessages::onMessage(const JsonValue& message) {
    if (message["pub"].isEmpty()) {
        _requests.reportError(VyxEvent::None, VyxFailed, "onMessage json type is not correct, parse message failed");
        return;
    }
    const std::string& word = message["pub"].written();
    const JsonValue& actors = message["actor"];
    if (word == "join")
        onJoin(actors);
    else if (word == "actor" && !actors.members().empty())
        onActor(actors);
    else if (word == "leave" && actors.isObject())
        onLeave(actors);
    else if (word == "chat" && message["chat"].isObject())
        onChat(message["chat"]);
    else if (word == "room" && !message["room"].isEmpty())
        onRoom(message["room"]);
    else if (word == "focus" && !message["render"].members().empty())
        onFocus(message["render"]);
}

ActorList::ActorPtr RoomMessages::updateActor(const std::string& id, const JsonValue& value, const char* messageWord) {
    const bool isNew = !_state.actors.find(id);
    const ActorList::ActorPtr actor = _state.actors.findOrCreate(id);
    if (!actor)
        return nullptr;
    actor->updateFromJson(value);
    if (id == _state.ownId)
        _media.updateIdentity();
    _media.channels().alignActorMedia(id);
    if (isNew)
        _media.requestScreenOf(id);
    if (id == _state.ownId || actor->hasRole(VyxRolePlayer))
        return actor;
    if (!actor->hasRole(VyxRoleSender))
        log(LogWarning, "no player or no sender in %s msg:%s", messageWord, id.c_str());
    return nullptr;
}

void RoomMessages::onJoin(const JsonValue& actors) {
    EventObject joined;
    for (const auto& [id, value] : actors.members()) {
        const ActorList::ActorPtr actor = updateActor(id, value, "join");
        if (actor && id == _state.ownId)
            _state.report(VyxEvent::Actors, EventObject().add(id, writeActorInfo(actor->info())).writeAs("VyxActor"));
        else if (actor)
            joined.add(id, writeActorInfo(actor->info()));
    }
    if (!joined.empty())
        _state.report(VyxEvent::ActorsJoined, joined.writeAs("VyxActor"));
}

void RoomMessages::onActor(const JsonValue& actors) {
    EventObject changed;
    for (const auto& [id, value] : actors.members())
        if (const ActorList::ActorPtr actor = updateActor(id, value, "actor"))
            changed.add(id, writeActorInfo(actor->info()));
    _state.report(VyxEvent::Actors, changed.writeAs("VyxActor"));
}

void RoomMessages::onLeave(const JsonValue& actors) {
    EventObject left;
    for (const auto& [id, reason] : actors.members()) {
        if (!_state.actors.find(id))
            continue;
        const VyxError code = reasonToError(reason.written());
        if (id == _state.ownId) {
            _requests.reportError(VyxEvent::Leave, code == VyxOver ? VyxOver : VyxKicked, reason.written());
            return;
        }
        if (code != VyxHidden)
            _media.channels().removeActor(id);
        left.addNumber(id, code);
    }
    _state.report(VyxEvent::ActorsLeft, left.writeAs("VyxActor"));
}

void RoomMessages::onChat(const JsonValue& texts) {
    EventObject chat;
    for (const auto& [sender, text] : texts.members())
        if (text.isScalar())
            chat.addText(sender, text.written());
    _state.report(VyxEvent::Chat, chat.writeAs("VyxChat"));
}

void RoomMessages::onRoom(const JsonValue& attributes) {
    RoomInfo info = _state.info();
    if (!readRoomInfo(attributes, info)) {
        _requests.reportError(VyxEvent::Room, VyxFailed, "onMessage room info update failed");
        return;
    }
    _state.setInfo(info);
    _media.channels().alignScreen();
    _state.report(VyxEvent::Room, writeRoomInfo(info));
}

void RoomMessages::onFocus(const JsonValue& tags) {
    EventObject listed;
    for (const auto& [id, tag] : tags.members()) {
        if (const ActorList::ActorPtr actor = _state.actors.find(id))
            actor->setRenderTag(tag.written());
        listed.addText(id, tag.written());
    }
    _state.report(VyxEvent::RenderTags, listed.writeAs("VyxRenderTag"));
}

} // namespace vyx
