#include "rtc/src/client/room/media/ActorSession.h"

#include "rtc/src/client/room/media/AdaptationRules.h"

namespace vyx {

using namespace rtc::qod;

ActorSession::ActorSession(const std::string& actorId, RoomState& state, const std::atomic<uint32_t>& captureFrameRate)
    : Actor(actorId), _state(state), _captureFrameRate(captureFrameRate) {
    _session.RegisterSendTransport(this);
    _session.SetFeedbackObserver(this);
    _session.SetNetworkObserver(this);
}

void ActorSession::setInfo(const ActorInfo& info) {
    Actor::setInfo(info);
    _session.SetSelfIndex(info.idx);
}

void ActorSession::forward(const QodHeader& header, rtc::ByteSpan payload) {
    if (header.type != PacketType::Audio) {
        const std::lock_guard lock(_layersMutex);
        if (!layers(VideoKind(header.type)).passes(header.layerId, LayerFlags(header.flagByte)))
            return;
    }
    _session.BuildQODheaderAndSend(header.senderIndex, header.layerId, header.type, header.flagByte, payload);
}

ActorSession::Demand ActorSession::takeDemand(VideoKind kind) {
    const std::lock_guard lock(_layersMutex);
    return {layers(kind).chosen(), layers(kind).takeKeyFrameWish()};
}

void ActorSession::OnKeyFrameRequest(uint16_t, PacketType streamType) {
    const std::lock_guard lock(_layersMutex);
    if (streamType == PacketType::Camera || streamType == PacketType::Screen)
        layers(VideoKind(streamType)).wantKeyFrame();
}

void ActorSession::OnReceivedSvcLevelRequset(uint16_t, uint16_t appType, const LayerLevels& levels, bool needFIR) {
    const VideoKind kind = appType == kWADVideo ? VideoKind::Camera : VideoKind::Screen;
    const std::lock_guard lock(_layersMutex);
    if (needFIR)
        layers(kind).wantKeyFrame();
    layers(kind).request(_state.profile()->getLayersProfile(kind), levels);
    chooseLayers();
}

void ActorSession::OnBitrate(BitrateKind kind, uint32_t bps) {
    if (kind == BitrateKind::DownloadEstimate) {
        _downEstimate = bps;
        return;
    }
    _upEstimate = bps;
    const uint32_t usable = lessRepeats(bps, _session.GetSendRate(), _session.GetRemoteReport().block.fractionLost);
    const uint64_t audio = uint64_t(_state.profile()->getAudioBitrate()) * (_state.audioFec ? 2 : 1);
    const std::lock_guard lock(_layersMutex);
    _videoBudget = usable > audio ? usable - audio : 0;
    chooseLayers();
}

void ActorSession::chooseLayers() {
    const auto profile = _state.profile();
    const uint32_t screenCost =
        _screen.choose(profile->getScreenLayersProfile(), _state.isSharing() ? _videoBudget : 0, FullFrameRate);
    _camera.choose(profile->getVideoLayersProfile(), _videoBudget - screenCost, _captureFrameRate);
}

} // namespace vyx
