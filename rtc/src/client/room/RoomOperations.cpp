#include "rtc/src/client/room/RoomOperations.h"

#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/client/room/Room.h"
#include "rtc/src/client/signalling/Replies.h"
#include "rtc/src/client/signalling/Requests.h"

#include <utility>

namespace vyx {
namespace {

bool isDecoderRenderDisabled() {
    const char* const value = std::getenv("VyxDisableDecoderRender");
    return value && std::string_view(value) == "true";
}

} // namespace

RoomOperations::RoomOperations(MediaStreams& streams)
    : _services{.streams = streams,
                .decoderRenderDisabled = isDecoderRenderDisabled(),
                .receiver = DatagramPath([this](std::string_view roomId, rtc::ByteSpan datagram) {
                    onRecvMedia(roomId, datagram);
                    return VyxOk;
                })} {}

RoomOperations::~RoomOperations() {
    disconnect();
}

int RoomOperations::configure(const std::string& uri, VyxSendCb sendSignal, VyxSendCb sendMedia) {
    if (uri.empty() || !isToken(uri) || !sendSignal || !sendMedia)
        return VyxFailed;
    {
        const std::lock_guard lock(_mutex);
        if (!_rooms.empty()) {
            logFailure(AppSource, "in meeting");
            return VyxNotPermitted;
        }
        _uri = uri;
    }
    _services.callbacks.setSenders(std::move(sendSignal), std::move(sendMedia));
    return VyxOk;
}

void RoomOperations::disconnect() {
    _services.callbacks.clear();
    std::unique_lock lock(_mutex);
    const Rooms rooms = std::exchange(_rooms, {});
    _uri.clear();
    lock.unlock();
    // This comes before the wait, since a callback may itself be waiting for a room's request slot.
    for (const auto& [id, room] : rooms)
        room->close();
    _services.callbacks.awaitIdle();
    _services.receiver.reset();
    _services.sender.reset();
}

std::string RoomOperations::GetUri() const {
    const std::lock_guard lock(_mutex);
    return _uri;
}

bool RoomOperations::isOnline() const {
    return _services.callbacks.hasSenders() && !GetUri().empty();
}

std::vector<std::string> RoomOperations::roomIds() const {
    const std::lock_guard lock(_mutex);
    std::vector<std::string> ids;
    for (const auto& [id, room] : _rooms)
        ids.push_back(id);
    return ids;
}

RoomOperations::RoomPtr RoomOperations::findRoom(std::string_view roomId) const {
    const std::lock_guard lock(_mutex);
    const auto found = _rooms.find(roomId);
    return found == _rooms.end() ? nullptr : found->second;
}

RoomOperations::RoomPtr RoomOperations::roomForRequest(const std::string& roomId, VyxEvent type) {
    RoomPtr room = findRoom(roomId);
    if (!room)
        RoomRequests::replyNoRoom(_services.callbacks, roomId, type);
    return room;
}

RoomOperations::RoomPtr RoomOperations::roomToJoin(const std::string& roomId) {
    if (RoomPtr room = findRoom(roomId)) {
        if (!room->isEnding())
            return room;
        room->abandonRequest();
        dropRoom(*room);
    }
    const auto room =
        std::make_shared<Room>(_services, roomId, GetUri(), std::bind_front(&RoomOperations::dropRoom, this));
    const std::lock_guard lock(_mutex);
    return _rooms.try_emplace(roomId, room).first->second;
}

void RoomOperations::dropRoom(Room& room) {
    std::unique_lock lock(_mutex);
    const bool wasListed = std::erase_if(_rooms, [&](const auto& entry) { return entry.second.get() == &room; });
    lock.unlock();
    room.close();
    if (wasListed)
        log(LogInfo, "logout room:%s, ref_count=%d", room.id().c_str(), int(room.weak_from_this().use_count()));
}

void RoomOperations::refuseJoin(const std::string& roomId, int code, const char* reason) {
    if (const RoomPtr room = findRoom(roomId))
        dropRoom(*room);
    _services.callbacks.reportError(roomId, VyxEvent::Join, code, reason, true);
}

void RoomOperations::Join(const std::string& roomId, const std::string& password, const std::string& nick, int roles) {
    if (!isUtf8(nick))
        refuseJoin(roomId, VyxFailed, "invalid utf8");
    else if (!isToken(password))
        refuseJoin(roomId, VyxFailed, "invalid password");
    else if (roomId.empty() || !isToken(roomId))
        refuseJoin(roomId, VyxFailed, "invalid room id");
    else if (!isOnline())
        refuseJoin(roomId, VyxOffline, "offline");
    else
        roomToJoin(roomId)->join(password, JsonValue::escape(nick), roles == 0 ? 1 : roles);
}

void RoomOperations::Create(const std::string& title, const std::string& password, const std::string& nick, int mode,
                            const std::string& parameters) {
    if (!isUtf8(title) || !isUtf8(nick))
        refuseJoin({}, VyxFailed, "invalid utf8");
    else if (!isToken(password))
        refuseJoin({}, VyxFailed, "invalid password");
    else if (!isOnline())
        refuseJoin({}, VyxOffline, "offline");
    else if (findRoom(RoomState::PlaceholderId))
        refuseJoin({}, VyxFailed, "multi creating");
    else
        roomToJoin(std::string(RoomState::PlaceholderId))
            ->create(JsonValue::escape(title), password, JsonValue::escape(nick), mode, parameters);
}

void RoomOperations::Leave(const std::string& roomId) {
    if (const RoomPtr room = roomForRequest(roomId, VyxEvent::Leave))
        room->leave();
}

void RoomOperations::SetActors(const std::string& roomId, bool inverse, const std::optional<VyxActorIds>& actorIds,
                               const std::string& attributes) {
    if (const RoomPtr room = roomForRequest(roomId, VyxEvent::Actors))
        room->setActor(inverse, actorIds.value_or(VyxActorIds{GetUri()}), attributes);
}

void RoomOperations::SetRoom(const std::string& roomId, const std::string& attributes) {
    if (const RoomPtr room = roomForRequest(roomId, VyxEvent::Room))
        room->setRoom(attributes);
}

void RoomOperations::Kick(const std::string& roomId, bool inverse, const VyxActorIds& actorIds) {
    if (const RoomPtr room = roomForRequest(roomId, VyxEvent::ActorsLeft))
        room->kick(inverse, actorIds);
}

void RoomOperations::Chat(const std::string& roomId, const std::string& text, bool inverse,
                          const std::optional<VyxActorIds>& actorIds) {
    const RoomPtr room = roomForRequest(roomId, VyxEvent::Chat);
    if (!room)
        return;
    if (!isUtf8(text))
        _services.callbacks.reportError(roomId, VyxEvent::Chat, VyxFailed, "invalid utf8", true);
    else if (!actorIds)
        _services.callbacks.reportError(roomId, VyxEvent::Chat, VyxFailed, "invalid actorIds", true);
    else
        room->chat(JsonValue::escape(text), inverse, *actorIds);
}

void RoomOperations::SubscribeVideos(const std::string& roomId, const std::vector<VyxSubscription>& subscriptions) {
    if (const RoomPtr room = findRoom(roomId))
        room->subscribeVideos(subscriptions);
}

void RoomOperations::UnsubscribeVideos(const std::string& roomId, const VyxActorIds& actorIds) {
    if (const RoomPtr room = findRoom(roomId))
        room->unsubscribeVideos(actorIds);
}

int RoomOperations::SetVideoCapture(const std::string& roomId, const std::string& captureId) {
    const RoomPtr room = findRoom(roomId);
    return room ? room->channels().setVideoCapture(captureId) : VyxNoRoom;
}

int RoomOperations::SetScreenCapture(const std::string& roomId, const std::string& captureId) {
    const RoomPtr room = findRoom(roomId);
    return room ? room->channels().setScreenCapture(captureId) : VyxNoRoom;
}

int RoomOperations::SetAdaptiveAspect(const std::string& roomId, bool enable, float ratio) {
    const RoomPtr room = findRoom(roomId);
    return room ? room->channels().setAdaptiveAspect({enable, ratio}) : VyxNoRoom;
}

int RoomOperations::SetAudioSendFile(const std::string& roomId, const std::string& path) {
    if (roomId.empty())
        return _services.streams.sendSoundFile(AllStreams, path);
    const RoomPtr room = findRoom(roomId);
    return room ? room->channels().setAudioSendFile(path) : VyxNoRoom;
}

int RoomOperations::SetDeliverParams(const std::string& roomId, int layer, int mode) {
    const RoomPtr room = findRoom(roomId);
    return room ? room->publisher().setDeliverParams(layer, mode) : VyxNoRoom;
}

int RoomOperations::StartPush(const std::string& roomId, const std::string& url) {
    const RoomPtr room = findRoom(roomId);
    return room ? room->publisher().startPush(url) : VyxNoRoom;
}

int RoomOperations::StopPush(const std::string& roomId) {
    const RoomPtr room = findRoom(roomId);
    return room ? room->publisher().stopPush() : VyxNoRoom;
}

int RoomOperations::StartRecord(const std::string& roomId, const std::string& path, bool audio, bool video) {
    const RoomPtr room = findRoom(roomId);
    return room ? room->publisher().startRecord(path, audio, video) : VyxNoRoom;
}

int RoomOperations::StopRecord(const std::string& roomId) {
    const RoomPtr room = findRoom(roomId);
    return room ? room->publisher().stopRecord() : VyxNoRoom;
}

void RoomOperations::SetNetworkLimits(const VyxNetworkLimits& limits, bool isSend) {
    (isSend ? _services.sender : _services.receiver).setLimits(limits);
}

std::string RoomOperations::GetActorStatistics(const std::string& roomId, const std::string& actorId) const {
    const RoomPtr room = findRoom(roomId);
    return room ? room->statistics().getActorStatistics(actorId) : std::string();
}

std::string RoomOperations::GetNetworkStatistics(const std::string& roomId) const {
    const RoomPtr room = findRoom(roomId);
    return room ? room->statistics().getNetworkStatistics({}) : std::string();
}

std::string RoomOperations::GetConfigStatistics(const std::string& roomId) const {
    const RoomPtr room = findRoom(roomId);
    return room ? room->statistics().getConfigStatistics() : std::string();
}

void RoomOperations::RecvData(bool isSignal, std::string_view roomId, rtc::ByteSpan data) {
    if (isSignal)
        onRecvSignal(std::string(roomId), rtc::asText(data));
    else if (!data.empty())
        _services.receiver.pass(roomId, data);
}

void RoomOperations::onRecvSignal(const std::string& roomId, std::string_view text) {
    const JsonValue value = JsonValue::parsed(text);
    RoomPtr room = findRoom(roomId);
    if (!text.empty() && value["rep"].isEmpty()) {
        log(LogDetail, "[msg]topic=%s, json=%s", roomId.c_str(), withoutSecrets(text).c_str());
        if (room)
            room->onMessage(value);
        return;
    }
    log(LogDetail, "[rep]roomId=%s, json=%s", roomId.c_str(), withoutSecrets(text).c_str());
    if (!room)
        room = readReplyType(value) == VyxEvent::Join ? nameCreatedRoom(roomId) : findRoom(RoomState::PlaceholderId);
    if (room)
        room->onReply(value, text.empty());
}

RoomOperations::RoomPtr RoomOperations::nameCreatedRoom(const std::string& roomId) {
    const std::lock_guard lock(_mutex);
    const auto created = _rooms.find(RoomState::PlaceholderId);
    if (created == _rooms.end() || _rooms.contains(roomId))
        return nullptr;
    const RoomPtr room = created->second;
    _rooms.erase(created);
    _rooms.emplace(roomId, room);
    room->setRoomId(roomId);
    return room;
}

void RoomOperations::onRecvMedia(std::string_view roomId, rtc::ByteSpan datagram) {
    if (const RoomPtr room = findRoom(roomId)) {
        room->recvMediaPacket(datagram);
        return;
    }
    // In per-actor mode a transport may know only whom the datagram is from.
    std::unique_lock lock(_mutex);
    const Rooms rooms = _rooms;
    lock.unlock();
    for (const auto& [id, room] : rooms)
        room->recvMediaPacket(datagram);
}

} // namespace vyx
