#include "rtc/src/client/room/RoomState.h"

#include "rtc/src/client/base/RoomLog.h"

namespace vyx {

RoomState::RoomState(ClientServices& client, std::string roomId, std::string ownActorId)
    : services(client), ownId(std::move(ownActorId)), _id(std::move(roomId)) {
    MediaProfile configured;
    configured.LoadConfig(inLogFolder(VyxConfig::FileName));
    setProfile(configured);
}

std::string RoomState::id() const {
    const std::lock_guard lock(_mutex);
    return _id;
}

std::string RoomState::publicId() const {
    const std::lock_guard lock(_mutex);
    return _id == PlaceholderId ? std::string() : _id;
}

void RoomState::setId(const std::string& roomId) {
    const std::lock_guard lock(_mutex);
    _id = roomId;
}

RoomInfo RoomState::info() const {
    const std::lock_guard lock(_mutex);
    return _info;
}

void RoomState::setInfo(const RoomInfo& info) {
    const std::lock_guard lock(_mutex);
    _info = info;
}

std::string RoomState::sharer() const {
    const std::lock_guard lock(_mutex);
    return _info.screen;
}

std::shared_ptr<const MediaProfile> RoomState::profile() const {
    const std::lock_guard lock(_mutex);
    return _profile;
}

void RoomState::setProfile(const MediaProfile& profile) {
    const std::lock_guard lock(_mutex);
    _profile = std::make_shared<const MediaProfile>(profile);
}

int RoomState::ownIndex() const {
    const ActorList::ActorPtr own = ownActor();
    return own ? own->idx() : -1;
}

void RoomState::report(VyxEvent type, std::string_view body) const {
    if (!ending)
        services.callbacks.reportEvent(type, publicId(), body, false);
}

void RoomState::reportIfChanged(VyxEvent type, const std::string& body, std::string& last) const {
    if (body == last)
        return;
    last = body;
    report(type, body);
}

void RoomState::reportMediaFailure(VyxEvent failed, const char* reason) const {
    if (!ending)
        services.callbacks.reportError(publicId(), failed, VyxMediaFailed, reason, false);
}

int RoomState::sendMedia(std::string_view to, rtc::ByteSpan datagram) const {
    if (ending)
        return VyxOk;
    const int result = services.sender.pass(to, datagram);
    if (result < 0)
        log(LogWarning, "[Room::SendPacket]sendData failed with ret=%d", result);
    return result;
}

} // namespace vyx
