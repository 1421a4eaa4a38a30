#include "rtc/src/client/room/media/ServerRoute.h"

namespace vyx {

using namespace rtc::qod;

namespace {

SessionSettings settingsOf(const VyxConfig& config) {
    const auto fixedRate = [](int kbps) { return kbps < 0 ? std::nullopt : std::optional<uint32_t>(kbps); };
    return {.nackHistory = config.nackHistory,
            .nackRequests = config.nackRequests,
            .nackHistoryTime = config.nackHistoryTime,
            .nackHighRttThreshold = config.nackHighRttThreshold,
            .rates = {.fixedUpload = fixedRate(config.fixedUpload), .fixedDownload = fixedRate(config.fixedDownload)},
            .detectsUpload = config.detectsUpload,
            .isWithServer = true,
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
    if (header.type == PacketType::Audio)
        protectSound(header, payload);
    return _session->BuildQODheaderAndSend(header.senderIndex, header.layerId, header.type, header.flagByte, payload);
}

void ServerRoute::protectSound(const QodHeader& header, rtc::ByteSpan payload) {
    const RemoteReport report = _session->GetRemoteReport();
    if (report.block.fractionLost > 0)
        _soundCopies.onLoss();
    const size_t copies = _soundCopies.count(payload.size(), {.lossPercent = double(_adaptation.lossPercent),
                                                              .sent = _session->GetSendRate(),
                                                              .limit = _adaptation.upBitrate,
                                                              .roundTrip = report.rtt.last,
                                                              .transit = report.transitMs});
    if (copies == 0)
        return;
    const auto sendAgain = [weak = std::weak_ptr(_session), header, copy = rtc::Bytes(payload.begin(), payload.end())] {
        if (const auto session = weak.lock())
            session->BuildQODheaderAndSend(header.senderIndex, header.layerId, header.type, header.flagByte, copy);
    };
    for (const Ms after : std::span(SoundCopiesAfterMs).first(copies))
        _copyTimers[_nextCopyTimer++ % _copyTimers.size()].startOnce(_state.services.task,
                                                                     std::chrono::milliseconds(after), sendAgain);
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
