#include "rtc/src/client/room/media/ServerRoute.h"

namespace vyx {

using namespace rtc::qod;

namespace {

/// Losses come in bursts, which a copy sent at once would hardly outlast. A longer wait would delay all speech.
constexpr std::chrono::milliseconds SoundCopyAfter{20};
/// From here on too many packets are lost together with their copy, and another is sent between the two. It takes some
/// of the rate that is reserved for repeating what is lost.
constexpr int HeavyLossPercent = 10;

SessionSettings settingsOf(const VyxConfig& config) {
    const auto fixedRate = [](int kbps) { return kbps < 0 ? std::nullopt : std::optional<uint32_t>(kbps); };
    return {.nackHistory = config.nackHistory,
            .nackRequests = config.nackRequests,
            .nackHistoryTime = config.nackHistoryTime,
            .nackHighRttThreshold = config.nackHighRttThreshold,
            .rates = {.fixedUpload = fixedRate(config.fixedUpload), .fixedDownload = fixedRate(config.fixedDownload)},
            .detectsUpload = config.detectsUpload,
            .detection = {.smallInterval = config.smallDetectInterval,
                          .largeInterval = config.largeDetectInterval,
                          .closeThresholdPercent = config.detectClosePercent,
                          .maxTime = config.detectMaxTime,
                          .firstTime = config.firstDetectTime,
                          .firstMaxBitrate = config.firstDetectMaxBitrate}};
}

} // namespace

ServerRoute::ServerRoute(RoomState& state, RoomChannels& channels)
    : _state(state), _session(std::make_shared<QodQodcImpl>(state.id())), _adaptation(state, channels, *_session) {
    _session->RegisterSendTransport(this);
    _session->SetFeedbackObserver(&_adaptation);
    _session->SetNetworkObserver(&_adaptation);
    _session->configure(settingsOf(state.profile()->config()));
}

ServerRoute::~ServerRoute() {
    _session->RegisterSendTransport(nullptr);
}

void ServerRoute::updateIdentity() {
    _session->SetName(_state.id());
    _session->SetSelfIndex(_state.ownIndex());
}

int ServerRoute::send(const QodHeader& header, rtc::ByteSpan payload) {
    if (header.type == PacketType::Audio && _state.audioFec)
        protectSound(header, payload);
    return _session->BuildQODheaderAndSend(header.senderIndex, header.layerId, header.type, header.flagByte, payload);
}

void ServerRoute::protectSound(const QodHeader& header, rtc::ByteSpan payload) {
    const auto sendAgain = [weak = std::weak_ptr(_session), header, copy = rtc::Bytes(payload.begin(), payload.end())] {
        if (const auto session = weak.lock())
            session->BuildQODheaderAndSend(header.senderIndex, header.layerId, header.type, header.flagByte, copy);
    };
    _copyTimers[0].startOnce(_state.services.task, SoundCopyAfter, sendAgain);
    if (_adaptation.lossPercent >= HeavyLossPercent)
        _copyTimers[1].startOnce(_state.services.task, SoundCopyAfter / 2, sendAgain);
}

int ServerRoute::SendPacket(rtc::ByteSpan datagram) {
    _state.lastSendMs = rtc::monotonicMs();
    return _state.sendMedia(_state.id(), datagram);
}

void ServerRoute::requestKeyFrame(VideoKind kind, const std::string& id) {
    // A request for the screen names ourselves, and the server finds the sharer.
    if (kind == VideoKind::Screen)
        _session->RequestKeyFrame(_state.ownIndex(), PacketType::Screen);
    else if (const ActorList::ActorPtr actor = _state.actors.find(id))
        _session->RequestKeyFrame(actor->idx(), PacketType::Camera);
}

void ServerRoute::setCaptureFrameRate(uint32_t rate) {
    const uint8_t data[] = {uint8_t(rate)};
    _session->SendWad(WadFrameRate, data);
    _adaptation.captureFrameRate = rate;
}

std::optional<LinkStatistics> ServerRoute::statistics(const std::optional<std::string>& actorId) const {
    if (actorId)
        return std::nullopt;
    return LinkStatistics::of(*_session, _adaptation.upBitrate, _adaptation.downBitrate);
}

} // namespace vyx
