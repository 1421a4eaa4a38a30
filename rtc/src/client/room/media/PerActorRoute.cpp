#include "rtc/src/client/room/media/PerActorRoute.h"

#include "rtc/src/client/base/RoomLog.h"

#include <algorithm>
#include <utility>

namespace vyx {

using namespace rtc::qod;

void PerActorRoute::activate() {
    _state.actors.setFactory(
        [this](const std::string& id) { return std::make_shared<ActorSession>(id, _state, _captureFrameRate); });
}

PerActorRoute::Sessions PerActorRoute::others() const {
    Sessions sessions;
    for (const ActorList::ActorPtr& actor : _state.actors.snapshot())
        if (actor->id != _state.ownId)
            sessions.push_back(std::static_pointer_cast<ActorSession>(actor));
    return sessions;
}

PerActorRoute::Sessions PerActorRoute::sourcesOf(const std::string& id) const {
    Sessions sessions = others();
    if (id != _state.id())
        std::erase_if(sessions, [&](const auto& actor) { return actor->id != id; });
    return sessions;
}

std::shared_ptr<ActorSession> PerActorRoute::sender(uint16_t index) const {
    return index == 0 ? nullptr : std::static_pointer_cast<ActorSession>(_state.actors.findByIndex(index));
}

int PerActorRoute::send(const QodHeader& header, rtc::ByteSpan payload) {
    for (const auto& actor : others())
        actor->forward(header, payload);
    return VyxOk;
}

void PerActorRoute::receiveControl(uint16_t senderIndex, rtc::ByteSpan datagram) {
    if (const auto actor = sender(senderIndex))
        actor->session().ReceiveQodc(datagram);
}

bool PerActorRoute::acceptMedia(const QodHeaderInfo& header) {
    const auto actor = sender(header.senderIndex);
    return actor && actor->session().ReceiveMedia(header);
}

void PerActorRoute::process() {
    const Sessions receivers = others();
    for (const auto& actor : receivers)
        actor->session().Process();
    updateEncoder(VideoKind::Camera, receivers, _cameraLevels);
    updateEncoder(VideoKind::Screen, receivers, _screenLevels);
}

void PerActorRoute::updateEncoder(VideoKind kind, const Sessions& receivers, LayerLevels& encoded) {
    LayerLevels highest{};
    bool keyFrame = false;
    for (const auto& actor : receivers) {
        const ActorSession::Demand demand = actor->takeDemand(kind);
        uint8_t& level = highest[demand.layer.spatial];
        level = std::max<int>(level, demand.layer.temporal);
        keyFrame |= demand.keyFrame;
    }
    if (std::exchange(encoded, highest) != highest || keyFrame)
        _channels.setEncoderLevels(kind, keyFrame, highest);
}

void PerActorRoute::requestLayers(VideoKind kind, const std::string& id, Subscription wanted) {
    LayerLevels levels{};
    if (wanted.isActive() && wanted.spatial < MaxSpatialLayers)
        levels[wanted.spatial] = std::min(wanted.temporal, MaxTemporalLevel - 1) + 1;
    const bool camera = kind == VideoKind::Camera;
    for (const auto& actor : sourcesOf(id))
        actor->session().SendSvcLevelRequest(actor->idx(), camera ? kWADVideo : kWADSCREEN, levels, true);
    if (camera)
        log(LogInfo, "[sendSvcFirRequest] to %s, SvcLayerReq=0x%x%x%x%x", id.c_str(), levels[0], levels[1], levels[2],
            levels[3]);
}

void PerActorRoute::requestKeyFrame(VideoKind kind, const std::string& id) {
    for (const auto& actor : sourcesOf(id))
        actor->session().RequestKeyFrame(actor->idx(), PacketType(kind));
}

std::optional<LinkStatistics> PerActorRoute::statistics(const std::optional<std::string>& actorId) const {
    const ActorList::ActorPtr actor = actorId ? _state.actors.find(*actorId) : nullptr;
    return actor ? std::optional(static_cast<const ActorSession&>(*actor).statistics()) : std::nullopt;
}

} // namespace vyx
