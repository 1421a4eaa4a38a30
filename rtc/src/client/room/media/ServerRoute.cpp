#include "rtc/src/client/room/media/ServerRoute.h"

namespace vyx {

using namespace rtc::qod;

namespace {

/// Losses come in bursts, which a copy sent at once would hardly outlast. A longer wait would delay all speech.
constexpr std::chrono::milliseconds SoundCopyAfter{20};

} // namespace

ServerRoute::ServerRoute(RoomState& state, RoomChannels& channels)
    : _state(state), _session(std::make_shared<QodQodcImpl>(state.id())), _adaptation(state, channels, *_session) {
    _session->RegisterSendTransport(this);
    _session->SetFeedbackObserver(&_adaptation);
    _session->SetNetworkObserver(&_adaptation);
    applyConfig(*state.profile());
}

ServerRoute::~ServerRoute() {
    _copyTimer.stop();
    _session->RegisterSendTransport(nullptr);
}

void ServerRoute::applyConfig(const MediaProfile& profile) {
    const auto value = [&](const char* key) { return profile.GetConfigIntValue(key).value(); };
    const auto amount = [&](const char* key) { return uint32_t(value(key)); };
    _session->EnableNackHistory(value("nack.history.enable") != 0);
    _session->EnableNackRequest(value("nack.request.enable") != 0);
    _session->SetNackHistoryTime(amount("nack.history.time"));
    _session->SetNackHighRttThreshold(amount("nack.high.rtt.threshold"));
    _session->SetFixedUploadBitrate(value("bitrate.client.fixed.upload"));
    _session->SetFixedDownloadBitrate(value("bitrate.client.fixed.download"));
    _session->SetBandwidthDetectEnable(value("upbandwidth.detect.enable") != 0);
    _session->SetUpBandWidthDetectParam({.smallInterval = amount("upbandwidth.small.detect.interval"),
                                         .largeInterval = amount("upbandwidth.large.detect.interval"),
                                         .closeThresholdPercent = amount("upbandwidth.detect.close.threshold"),
                                         .maxTime = amount("upbandwidth.detect.max.time"),
                                         .firstTime = amount("upbandwidth.first.detect.interval"),
                                         .firstMaxBitrate = amount("upbandwidth.first.detect.max.bitrate")});
}

void ServerRoute::updateIdentity() {
    _session->SetName(_state.id());
    _session->SetSelfIndex(_state.ownIndex());
}

int ServerRoute::send(const QodHeader& header, rtc::ByteSpan payload) {
    if (header.type == PacketType::Audio && _state.audioFec)
        sendAgainLater(header, payload);
    return _session->BuildQODheaderAndSend(header.senderIndex, header.layerId, header.type, header.flagByte, payload);
}

void ServerRoute::sendAgainLater(const QodHeader& header, rtc::ByteSpan payload) {
    _copyTimer.startOnce(_state.services.task, SoundCopyAfter,
                         [weak = std::weak_ptr(_session), header, copy = rtc::Bytes(payload.begin(), payload.end())] {
                             if (const auto session = weak.lock())
                                 session->BuildQODheaderAndSend(header.senderIndex, header.layerId, header.type,
                                                                header.flagByte, copy);
                         });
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
