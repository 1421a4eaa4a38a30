#include "rtc/media/video/front/Fronts.h"

namespace qivmme {
namespace {

rtp::ExtensionType elementType(VideoHeaderExtension extension) {
    switch (extension) {
    case VideoHeaderExtension::Orientation:
        return rtp::ExtensionType::SecondOrientation;
    case VideoHeaderExtension::Cvo:
        return rtp::ExtensionType::Orientation;
    case VideoHeaderExtension::ApplicationData:
        return rtp::ExtensionType::ApplicationData;
    case VideoHeaderExtension::PictureId:
        break;
    }
    return rtp::ExtensionType::PictureId;
}

ViEError fill(VideoRtcpStatistics& out, const std::optional<rtp::Statistics>& from, const rtp::Session& session) {
    const rtp::Statistics figures = from.value_or(rtp::Statistics{});
    out = {figures.fractionLost, figures.cumulativeLost,      figures.lossPercent, figures.extendedHighestSequence,
           figures.jitter,       session.rttMs().value_or(-1)};
    return unless(from.has_value(), ViENoStatistics);
}

VideoDataCounters bothWays(const rtp::Counters& sent, const rtp::Counters& received) {
    return {sent.bytes, sent.packets, received.bytes, received.packets};
}

class RtpRtcpFront final : public ViERTP_RTCP {
public:
    explicit RtpRtcpFront(EngineState& state) : _state(state) {}

    int SetRTCPStatus(int id, bool on) override {
        return onSession(id, [&](rtp::Session& session) { session.setRtcp(on); });
    }

    int EnableRtcpMux(int id, bool on) override {
        return _state.onChannel(id, [&](Channel& channel) { channel.link().port().setRtcpMux(on); });
    }

    int SetKeyFrameRequestMethod(int id, KeyFrameRequestMethod method) override {
        return onSettings(id, [&](ViEReceiver::Settings& settings) { settings.keyFrameMethod = method; });
    }

    int RequestKeyFrame(int id) override {
        return _state.onChannel(
            id, [](Channel& channel) { return unless(channel.receiver().requestKeyFrame(), ViERtcpDisabled); });
    }

    int SetTMMBRStatus(int id, bool on) override {
        return onSettings(id, [&](ViEReceiver::Settings& settings) { settings.tmmbr = on; });
    }

    int SetRTXStatus(int id, bool on, int payloadType) override {
        if (on && !rtp::isPayloadType(payloadType))
            return _state.result(ViEInvalidArgument);
        return onSession(id, [&](rtp::Session& session) {
            session.setRtx(on ? std::optional(static_cast<uint8_t>(payloadType)) : std::nullopt);
        });
    }

    int SetNACKStatus(int id, bool on) override { return protect(id, on, {.nack = true}, 0, 0); }

    int SetFECStatus(int id, bool on, int redType, int fecType) override {
        return protect(id, on, {.fec = true}, redType, fecType);
    }

    int SetHybridNACKFECStatus(int id, bool on, int redType, int fecType, int lowRttMs, int highRttMs) override {
        return protect(id, on, {true, true, lowRttMs, highRttMs}, redType, fecType);
    }

    int SetFECFixedProtection(int id, bool on, uint8_t factor) override {
        return _state.onChannel(id, [&](Channel& channel) {
            channel.link().rtp()->sender.setFixedFactor(on ? std::optional(factor) : std::nullopt);
        });
    }

    int SetExternalEstimatedRtt(int id, int rttMs) override {
        return onSession(id, [&](rtp::Session& session) { session.setExternalRtt(std::max(rttMs, 0)); });
    }

    int GetSentRTCPStatistics(int id, VideoRtcpStatistics& statistics) override {
        return onSession(id, [&](rtp::Session& session) { return fill(statistics, session.remoteReport(), session); });
    }

    int GetReceivedRTCPStatistics(int id, VideoRtcpStatistics& statistics) override {
        return onSession(
            id, [&](rtp::Session& session) { return fill(statistics, session.receiver().statistics(), session); });
    }

    int GetRTPStatistics(int id, VideoDataCounters& counters) override {
        counters = {};
        return onSession(id, [&](rtp::Session& session) {
            counters = bothWays(session.sender().sent().counters(), session.receiver().received().counters());
        });
    }

    int GetTotalDataCounters(int id, VideoDataCounters& counters) override {
        counters = {};
        return onSession(id, [&](rtp::Session& session) {
            const rtp::Sender& sender = session.sender();
            counters = bothWays(sender.sent().counters() + sender.resent().counters() + session.rtcpSent(),
                                session.receiver().received().counters() + session.rtcpReceived());
        });
    }

    int SetRTCPRefTmmbrToLog(int id, uint32_t& kbps) override {
        return onSettings(id, [&](ViEReceiver::Settings& settings) { kbps = settings.allowedKbps.value_or(kbps); });
    }

    int SendApplicationDefinedRTCPPacket(int id, uint8_t subtype, uint32_t name, rtc::ByteSpan data) override {
        return onSession(id, [&](rtp::Session& session) {
            return unless(session.sendApp({subtype, name, {data.begin(), data.end()}}),
                          session.rtcpOn() ? ViEInvalidArgument : ViERtcpDisabled);
        });
    }

    int SendApplicationDefinedRTPExtension(int id, uint8_t subtype, rtc::ByteSpan data, uint8_t repeatCount) override {
        return onSession(id, [&](rtp::Session& session) {
            rtp::ExtensionWriter& extensions = session.sender().extensions();
            return unless(extensions.SetRTPApplicationSpecificData(subtype, data, repeatCount, false) == 0,
                          ViEInvalidArgument);
        });
    }

    int RegisterRtpHeaderExtension(int id, VideoHeaderExtension extension, int elementId) override {
        return onSession(id, [&](rtp::Session& session) {
            return unless(session.addExtension(elementType(extension), elementId), ViEInvalidArgument);
        });
    }

    int DeregisterRtpHeaderExtension(int id, VideoHeaderExtension extension) override {
        return onSession(id, [&](rtp::Session& session) { session.removeExtension(elementType(extension)); });
    }

    int RegisterRTPObserver(int id, ViERTPObserver& observer) override {
        return _state.setObserver(id, &ChannelObservers::rtp, &observer);
    }
    int RegisterRTCPObserver(int id, ViERTCPObserver& observer) override {
        return _state.setObserver(id, &ChannelObservers::rtcp, &observer);
    }
    int DeregisterRTCPObserver(int id) override { return _state.setObserver(id, &ChannelObservers::rtcp); }

    int SetRTPKeepAliveStatus(int id, bool on, int payloadType, int seconds) override {
        if (on && (!rtp::isPayloadType(payloadType) || seconds < 1))
            return _state.result(ViEInvalidArgument);
        const ViEReceiver::KeepAlive keepAlive{static_cast<uint8_t>(payloadType), int64_t{seconds} * 1000};
        return onSettings(id, [&](ViEReceiver::Settings& settings) {
            settings.keepAlive = on ? std::optional(keepAlive) : std::nullopt;
        });
    }

    int StartRTPDump(int id, const std::string& path, RtpDirection direction) override {
        return _state.onChannel(id, [&](Channel& channel) {
            return unless(channel.link().port().startDump(direction, path), ViEInvalidFile);
        });
    }

    int StopRTPDump(int id, RtpDirection direction) override {
        return _state.onChannel(id, [&](Channel& channel) { channel.link().port().stopDump(direction); });
    }

private:
    template <class Body>
    int onSession(int id, Body&& body) {
        return _state.onChannel(id, [&](Channel& channel) { return body(channel.link().rtp()->session); });
    }

    template <class Body>
    int onSettings(int id, Body&& body) {
        return _state.onChannel(id, [&](Channel& channel) { return body(*channel.receiver().settings()); });
    }

    int protect(int id, bool on, const LossProtection::Methods& methods, int redType, int fecType) {
        if (on && methods.fec && (!rtp::isPayloadType(redType) || !rtp::isPayloadType(fecType) || redType == fecType))
            return _state.result(ViEInvalidArgument);
        const FrameSender::FecTypes types{static_cast<uint8_t>(redType), static_cast<uint8_t>(fecType)};
        return _state.onChannel(id, [&](Channel& channel) {
            channel.encoder().withStage([&](EncodeStage& stage) { stage.rate().switchProtection(on, methods, types); });
        });
    }

    EngineState& _state;
};

} // namespace

std::unique_ptr<ViERTP_RTCP> makeRtpRtcpFront(EngineState& state) {
    return std::make_unique<RtpRtcpFront>(state);
}

} // namespace qivmme
