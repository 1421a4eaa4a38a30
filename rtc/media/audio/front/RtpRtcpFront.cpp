#include "rtc/media/audio/engine/Engine.h"
#include "rtc/media/audio/front/Fronts.h"

namespace qivmme::audio {
namespace {

using enum VoiceError;

class RtpRtcpFront final : public VoERTP_RTCP {
public:
    explicit RtpRtcpFront(Engine& engine) : _engine(engine) {}

    int RegisterRTCPObserver(int id, VoERTCPObserver& observer) override {
        return _engine.withLink(id, [&](ChannelLink& link) { link.setRtcpObserver(&observer); });
    }
    int DeRegisterRTCPObserver(int id) override {
        return _engine.withLink(id, [](ChannelLink& link) { link.setRtcpObserver(nullptr); });
    }

    int SendApplicationDefinedRTCPPacket(int id, uint8_t subtype, uint32_t name, rtc::ByteSpan data) override {
        return _engine.withChannel(id, [&](VoiceChannel& channel) {
            if (!channel.sendsRtcp())
                return InvalidState;
            return unless(channel.session().sendApp({subtype, name, {data.begin(), data.end()}}), InvalidArgument);
        });
    }

    int SetRTPAudioLevelIndicationStatus(int id, bool on, int extensionId, bool inRtp) override {
        return _engine.withChannel(id, [&](VoiceChannel& channel) {
            return unless(channel.setLevelIndication(on, inRtp ? std::optional(extensionId) : std::nullopt),
                          InvalidArgument);
        });
    }

    int GetSentRTCPStatistics(int id, VoiceRtcpStatistics& statistics) override {
        return _engine.withChannel(id, [&](VoiceChannel& channel) {
            return fill(statistics, channel.session().remoteReport(), channel.sendStream().clockRate(),
                        channel.session());
        });
    }

    int GetReceivedRTCPStatistics(int id, VoiceRtcpStatistics& statistics) override {
        return _engine.withChannel(id, [&](VoiceChannel& channel) {
            return fill(statistics, channel.session().receiver().statistics(), channel.receiveStream().clockRate(),
                        channel.session());
        });
    }

    int GetRTCPStatistics(int id, VoiceDataCounters& counters) override { return TotalDataCounters(id, counters); }

    int TotalDataCounters(int id, VoiceDataCounters& counters) override {
        return _engine.withChannel(id, [&](VoiceChannel& channel) {
            const rtp::Sender& sender = channel.session().sender();
            const rtp::Counters sent = sender.sent().counters() + sender.resent().counters();
            const rtp::Counters received = channel.session().receiver().received().counters();
            counters = {uint32_t(sent.bytes), sent.packets, uint32_t(received.bytes), received.packets};
        });
    }

    int SetFECStatus(int id, FecMode mode, int redPayloadType) override {
        if (mode < FecMode::Off || mode > FecMode::WithoutVideo ||
            (redPayloadType != -1 && !rtp::isPayloadType(redPayloadType)))
            return _engine.answer(InvalidArgument);
        return _engine.withChannel(id, [&](VoiceChannel& channel) {
            SendStream::Settings& settings = channel.sendStream().settings();
            settings.fec = mode;
            settings.redType = redPayloadType == -1 ? std::nullopt : std::optional<uint8_t>(redPayloadType);
        });
    }

    int GetFECStatus(int id, bool& on) override {
        return _engine.withChannel(
            id, [&](VoiceChannel& channel) { on = channel.sendStream().settings().fec != FecMode::Off; });
    }
    int SetNACKFECStatus(int id, bool on) override {
        return _engine.withChannel(id, [&](VoiceChannel& channel) { channel.session().setNack(on); });
    }

    int EnableRtcpMux(int id, bool on) override {
        return _engine.withLink(id, [&](ChannelLink& link) { link.port().setRtcpMux(on); });
    }

    int SetRTPKeepaliveStatus(int id, bool on, int payloadType, int seconds) override {
        if (on && (!rtp::isPayloadType(payloadType) || seconds < 1 || seconds > 3600))
            return _engine.answer(InvalidArgument);
        const VoiceChannel::KeepAlive keepAlive{static_cast<uint8_t>(payloadType), seconds};
        return _engine.withChannel(
            id, [&](VoiceChannel& channel) { channel.setKeepAlive(on ? std::optional(keepAlive) : std::nullopt); });
    }

    int StartRTPDump(int id, const std::string& path, RtpDirection direction) override {
        return _engine.withLink(
            id, [&](ChannelLink& link) { return unless(link.port().startDump(direction, path), BadFile); });
    }
    int StopRTPDump(int id, RtpDirection direction) override {
        return _engine.withLink(id, [&](ChannelLink& link) { link.port().stopDump(direction); });
    }

private:
    static VoiceError fill(VoiceRtcpStatistics& out, const std::optional<rtp::Statistics>& from, int clockRate,
                           const rtp::Session& session) {
        const rtp::Statistics figures = from.value_or(rtp::Statistics());
        out = {.fractionLost = figures.fractionLost,
               .cumulativeLost = figures.cumulativeLost,
               .lossPercent = figures.lossPercent,
               .extendedHighestSequence = figures.extendedHighestSequence,
               .jitterMs = figures.jitter / static_cast<uint32_t>(clockRate / 1000),
               .rttMs = session.rttMs().value_or(-1)};
        return unless(from.has_value(), NoData);
    }

    Engine& _engine;
};

} // namespace

std::unique_ptr<VoERTP_RTCP> makeRtpRtcp(Engine& engine) {
    return std::make_unique<RtpRtcpFront>(engine);
}

} // namespace qivmme::audio
