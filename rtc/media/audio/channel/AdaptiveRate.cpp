#include "rtc/media/audio/channel/AdaptiveRate.h"

#include "rtc/src/toolbox/Setting.h"

namespace qivmme::audio {
namespace {

/// Of IP, UDP and RTP.
constexpr int HeaderBits = 40 * 8;
constexpr int LongestPacketMs = 60;
constexpr int PacketStepMs = 20;
/// Rather than go below this rate, packets grow longer.
constexpr int GoodSpeechBps = 12000;
constexpr int LowestCodecBps = 4750;

int headerBps(int packetMs) {
    return HeaderBits * 1000 / packetMs;
}

} // namespace

void AdaptiveRate::setOn(bool on, bool adaptsCodecRate) {
    _on = on;
    _adaptsCodecRate = adaptsCodecRate;
    // No session description names the element, so both ends must have the same setting.
    if (on)
        _session.addExtension(rtp::ExtensionType::AudioArs, rtc::numberSetting("media.ars_extension_id", 6));
    else
        _session.removeExtension(rtp::ExtensionType::AudioArs);
    restart();
}

void AdaptiveRate::setRange(int lowBps, int highBps) {
    _lowBps = lowBps;
    _highBps = highBps;
    restart();
}

void AdaptiveRate::restart() {
    const AudioCodec& codec = _stream.codec();
    _stream.setRate(codec.bitRate, packetSamples(codec) / SamplesPerMs);
    _toPeer.reset();
    if (!_on)
        return;
    const int nominal = std::clamp(codec.bitRate, 0, 1'000'000) + headerBps(_stream.packetMs());
    // A codec of a fixed rate can't keep to a range that ends below it.
    const int high = movesCodecRate() ? _highBps : std::max(_highBps, nominal + 999);
    _toPeer.emplace(_channel);
    _toPeer->SetSendBitrate(static_cast<uint32_t>(std::clamp(nominal, _lowBps, high)),
                            static_cast<uint16_t>(_lowBps / 1000), static_cast<uint16_t>(high / 1000));
}

void AdaptiveRate::onPacket(const rtp::IncomingPacket& incoming, int64_t nowMs) {
    if (!_toPeer)
        return;
    if (const auto& told = incoming.extensions.audioArs)
        apply(_toPeer->UpdateReceivedEstimate(told->bitrateBps / 1000, nowMs));
    if (!incoming.transitChangeMs)
        return;
    const rtp::Statistics statistics = *_session.receiver().statistics();
    _losses.Add(statistics.cumulativeLost, statistics.extendedHighestSequence, nowMs);
    const rtp::Traffic& received = _session.receiver().received();
    if (const auto estimate = _fromPeer.UpdateOnPacket(
            *incoming.transitChangeMs, {received.bitRate(nowMs), received.packetRate(nowMs), rttMs()}, nowMs))
        _session.sender().extensions().setAudioArs({estimate->bps, estimate->loss});
}

void AdaptiveRate::onFeedback(const rtp::Feedback& feedback, int64_t nowMs) {
    if (!_toPeer)
        return;
    if (feedback.maxBitrateBps)
        apply(_toPeer->UpdateReceivedEstimate(*feedback.maxBitrateBps / 1000, nowMs));
    if (const auto& report = feedback.report) {
        const rtp::Traffic& sent = _session.sender().sent();
        const uint32_t wireBps = sent.bitRate(nowMs) + sent.packetRate(nowMs) * HeaderBits;
        apply(
            _toPeer->UpdateLossReport(report->extendedHighestSequence, wireBps, rttMs(), report->fractionLost, nowMs));
    }
}

void AdaptiveRate::apply(const std::optional<SendBandwidthEstimation::Update>& update) {
    if (!update)
        return;
    const AudioCodec& codec = _stream.codec();
    const auto wireBps = static_cast<int>(update->rate);
    const int neededBps = movesCodecRate() ? std::min(codec.bitRate, GoodSpeechBps) : codec.bitRate;
    int packetMs = packetSamples(codec) / SamplesPerMs;
    while (packetMs < LongestPacketMs && wireBps - headerBps(packetMs) < neededBps) {
        const int longerMs = (packetMs / PacketStepMs + 1) * PacketStepMs;
        if (!takesPackets(codec, longerMs * SamplesPerMs))
            break;
        packetMs = longerMs;
    }
    const int codecBps = std::max(wireBps - headerBps(packetMs), LowestCodecBps);
    _stream.setRate(movesCodecRate() ? codecBps : codec.bitRate, packetMs);
}

bool AdaptiveRate::movesCodecRate() const {
    return _adaptsCodecRate && findCodec(_stream.codec())->changesBitRate;
}

uint16_t AdaptiveRate::rttMs() const {
    return static_cast<uint16_t>(std::min(_session.rttMs().value_or(0), UINT16_MAX));
}

} // namespace qivmme::audio
