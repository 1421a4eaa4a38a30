#include "rtc/src/client/room/Room.h"

#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/client/signalling/Events.h"
#include "rtc/src/client/signalling/Replies.h"
#include "rtc/src/client/signalling/Requests.h"

#include <algorithm>
#include <utility>

namespace vyx {
namespace {

constexpr uint32_t CreatorRoles = 15;

} // namespace

Room::Room(ClientServices& services, std::string roomId, std::string ownId, Drop drop)
    : _state(services, std::move(roomId), std::move(ownId)),
      _requests(_state, [this, drop = std::move(drop)] { drop(*this); }) {}

Room::~Room() {
    close();
}

void Room::create(const std::string& title, const std::string& password, const std::string& nick, int mode,
                  std::string_view parameters) {
    JoinMedia media{.version = MediaProfile::MediaVersion};
    readCreateParams(parameters, media);
    sendJoin(true, {.title = title, .password = password, .mode = mode}, {.nick = nick, .roles = CreatorRoles}, media);
}

void Room::join(const std::string& password, const std::string& nick, uint32_t roles) {
    sendJoin(false, {.password = password}, {.nick = nick, .roles = roles, .states = VyxStateMuted},
             {.version = MediaProfile::MediaVersion});
}

void Room::sendJoin(bool isCreate, RoomInfo room, const ActorInfo& actor, const JoinMedia& media) {
    const auto request = _requests.beginUrgentRequest(VyxEvent::Join);
    if (!request)
        return;
    room.keys = _localKeys;
    if (startRunning())
        _requests.submitRequest(*request, writeJoinRequest(_state.ownId, isCreate, room, actor, media));
    else
        _requests.replyError(*request, VyxFailed, "sys error");
}

bool Room::startRunning() {
    const std::lock_guard lock(_timerMutex);
    if (_state.ending || _isRunning)
        return !_state.ending;
    const ZOS_TASK_ID task = _state.services.task;
    const auto process = [weak = weak_from_this()] {
        if (const std::shared_ptr<Room> room = weak.lock())
            room->_networkProcess.run();
        flushLog();
    };
    if (task == ZOS_TASK_NONE || !_timer.startPeriodic(task, NetworkProcess::Period, process)) {
        logFailure(__FILE__, "create qodc process timer");
        return false;
    }
    // The events move to our task, since the caller's callback must not run under the video component's lock.
    _state.services.streams.addVideoListener(this, [task, weak = weak_from_this()](const VideoEvent& event) {
        Zos_ModPerform(task, [weak, event] {
            if (const std::shared_ptr<Room> room = weak.lock())
                room->_media.onVideoEvent(event);
        });
    });
    _isRunning = true;
    return true;
}

void Room::stopRunning() {
    const std::lock_guard lock(_timerMutex);
    _timer.stop();
    if (std::exchange(_isRunning, false))
        _state.services.streams.removeVideoListener(this);
}

void Room::leave() {
    const auto request = _requests.beginUrgentRequest(VyxEvent::Leave);
    if (!request)
        return;
    _state.ending = true;
    _requests.submitRequest(*request, writeLeaveRequest());
    _publisher.close();
    _media.channels().close();
    log(LogInfo, "leave room:%s, ref_count=%d", id().c_str(), int(weak_from_this().use_count()));
}

void Room::close() {
    _state.ending = true;
    stopRunning();
    _publisher.close();
    _media.channels().close();
    _requests.close();
}

void Room::kick(bool inverse, const VyxActorIds& actorIds) {
    if (const auto request = _requests.beginRequest(VyxEvent::ActorsLeft))
        _requests.submitRequest(*request, writeKickRequest(inverse, actorIds));
}

void Room::setActor(bool inverse, const VyxActorIds& actorIds, std::string_view attributes) {
    const auto request = _requests.beginRequest(VyxEvent::Actors);
    if (!request)
        return;
    const JsonValue value = JsonValue::parsed(attributes);
    if (!areActorAttributes(value)) {
        _requests.replyError(*request, VyxFailed,
                             attributes.empty() ? "invalid json format"
                                                : "setActor json type is not correct, setActor failed");
        return;
    }
    const bool areWeMeant = (std::ranges::count(actorIds, _state.ownId) > 0) != inverse;
    const bool isNewWish = areWeMeant && noteWantedStates(value["VyxActorStates"], value["VyxActorStatesMask"]);
    _requests.submitRequest(*request, writeActorRequest(inverse, actorIds, value));
    // The server need not tell of states that somebody else has set before. A repeated wish doesn't try a failed stream
    // again here: a callback that answers each failure with such a request would wait for the reply to this one.
    if (isNewWish)
        _media.channels().alignActorMedia(_state.ownId);
}

bool Room::noteWantedStates(const JsonValue& states, const JsonValue& mask) {
    return states.isScalar() &&
           _media.channels().setWantedStates(states.toInteger(), mask.isScalar() ? mask.toInteger() : UINT32_MAX);
}

void Room::setRoom(std::string_view attributes) {
    const auto request = _requests.beginRequest(VyxEvent::Room);
    if (!request)
        return;
    if (const JsonValue value = JsonValue::parsed(attributes); value.isObject())
        _requests.submitRequest(*request, writeRoomRequest(value));
    else
        _requests.replyError(*request, VyxFailed,
                             attributes.empty() ? "invalid json format"
                                                : "setRoom json type is not correct, setRoom failed");
}

void Room::chat(const std::string& text, bool inverse, const VyxActorIds& actorIds) {
    _requests.post(writeChatRequest(inverse, actorIds, text));
}

void Room::subscribeVideos(const std::vector<VyxSubscription>& subscriptions) {
    for (const VyxSubscription& subscription : subscriptions)
        _media.subscribe(subscription.id, {subscription.spatialLevel, subscription.temporalLevel});
    _requests.post(writeSubRequest(subscriptions));
}

void Room::unsubscribeVideos(const VyxActorIds& ids) {
    for (const std::string& id : ids)
        _media.unsubscribe(id);
    _requests.post(writeUnsubRequest(ids));
}

void Room::onMessage(const JsonValue& message) {
    _state.lastReceiveMs = rtc::monotonicMs();
    if (_state.isJoined())
        _messages.onMessage(message);
}

void Room::onReply(const JsonValue& reply, bool isEmptyText) {
    _state.lastReceiveMs = rtc::monotonicMs();
    if (const auto join = _requests.onReply(reply, isEmptyText))
        onJoinReply(*join, reply);
}

void Room::onJoinReply(const RoomRequests::Request& request, const JsonValue& reply) {
    RoomInfo info = _state.info();
    ActorInfos actors;
    MediaProfile profile = *_state.profile();
    if (const std::optional<std::string> failure = readJoinReply(reply, info, actors, profile)) {
        _requests.replyError(request, VyxFailed, *failure);
        return;
    }
    _state.setInfo(info);
    _state.setProfile(profile);
    _media.chooseRoute(info.mode & RoomInfo::PerActorMode);
    const ActorInfos listed = addActors(actors);

    _media.updateIdentity();
    _state.joined = true;
    _requests.replySuccess(request, writeJoinEvent(info, listed));
}

ActorInfos Room::addActors(const ActorInfos& actors) {
    ActorInfos listed;
    for (const auto& [id, info] : actors) {
        const ActorList::ActorPtr actor = _state.actors.findOrCreate(id);
        if (!actor)
            continue;
        actor->setInfo(info);
        _media.channels().alignActorMedia(id);
        if (id == _state.ownId || actor->hasRole(VyxRolePlayer))
            listed.emplace(id, info);
        else if (!actor->hasRole(VyxRoleSender))
            log(LogWarning, "no player or no sender in join replay:%s", id.c_str());
    }
    return listed;
}

} // namespace vyx
