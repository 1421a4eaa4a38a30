#include "rtc/media/audio/channel/SendStream.h"

#include "rtc/media/audio/codecs/ComfortNoise.h"
#include "rtc/media/rtp/Red.h"
#include "rtc/media/rtp/RtpPacket.h"
#include "rtc/src/toolbox/SecureRandom.h"

#include <algorithm>
#include <utility>

namespace qivmme::audio {
namespace {

constexpr uint8_t NoiseType8kHz = 13;
constexpr size_t NoiseInterval = 200 * SamplesPerMs;
/// Where nobody reports the loss, as in a room.
constexpr int LeastProtectedLossPercent = 10;
constexpr size_t MaxRedLength = 1300;
/// In dB below full scale.
constexpr uint8_t QuietestSpeech = 50;

} // namespace

SendStream::SendStream() : _timestamp(rtc::secureRandom<uint32_t>()) {
    setCodec(*std::ranges::find(listedCodecs(), "PCMU", &AudioCodec::name));
}

bool SendStream::setCodec(const AudioCodec& codec) {
    const KnownCodec* const known = findCodec(codec);
    const bool bareFrames = !codec.format.empty();
    if (!known || !rtp::isPayloadType(codec.payloadType) || (bareFrames && codec.format != known->bareFormat))
        return false;
    if (codec != _codec) {
        auto encoder = makeEncoder(codec);
        if (!encoder)
            return false;
        dropWaiting();
        _encoder = std::move(encoder);
    }
    _codec = codec;
    _clockRate = rtpClockRate(codec);
    _bitRate = codec.bitRate;
    _packetSamples = packetSamples(codec);
    return true;
}

void SendStream::setRate(int bitRate, int packetMs) {
    _bitRate = bitRate;
    _packetSamples = packetMs * SamplesPerMs;
}

std::vector<VoicePayload> SendStream::add(Frame frame) {
    std::vector<VoicePayload> payloads;
    if (_dtmf.process(frame, _timestamp + inClockUnits(_waiting.size()), inClockUnits(FrameSamples), payloads)) {
        skipFrame();
        return payloads;
    }
    append(_waiting, frame);
    _waitingHasSpeech |= !_settings.leavesPausesOut || _encoder->detectsPauses() || _detector.isSpeech(frame);

    const auto length = static_cast<size_t>(_packetSamples);
    while (_waiting.size() >= length) {
        if (auto payload = packetize(SampleSpan(_waiting).first(length)))
            payloads.push_back(std::move(*payload));
        _waiting.erase(_waiting.begin(), _waiting.begin() + _packetSamples);
        _timestamp += inClockUnits(length);
        _waitingHasSpeech = _waitingHasSpeech && !_waiting.empty();
    }
    return payloads;
}

void SendStream::skipFrame() {
    dropWaiting();
    _timestamp += inClockUnits(FrameSamples);
}

void SendStream::dropWaiting() {
    _timestamp += inClockUnits(_waiting.size());
    _waiting.clear();
    _history.clear();
    _talking = false;
}

EncoderSettings SendStream::encoderSettings() const {
    const bool ownProtection = _settings.fec != FecMode::Off && !_settings.redType;
    return {.bitRate = _bitRate,
            .discontinuous = _settings.leavesPausesOut,
            .protectForLossPercent = ownProtection ? std::max(_reportedLossPercent, LeastProtectedLossPercent) : 0,
            .opusHybrid = _settings.opusHybrid,
            .amrFormat = _settings.amrFormat,
            .amrWbFormat = _settings.amrWbFormat};
}

std::optional<VoicePayload> SendStream::packetize(SampleSpan sound) {
    VoicePayload payload;
    payload.timestamp = _timestamp;
    payload.ageMs = static_cast<int>(_waiting.size() / SamplesPerMs);
    payload.level = levelOf(sound);
    if (!_waitingHasSpeech)
        return describePause(std::move(payload), sound);

    payload.data = _encoder->encode(sound, encoderSettings());
    payload.type = static_cast<uint8_t>(_codec.payloadType);
    payload.marker = !std::exchange(_talking, !payload.data.empty());
    payload.speech = payload.level <= QuietestSpeech;
    if (payload.data.empty())
        return {};
    if (_settings.fec != FecMode::Off && _settings.redType && _codec.format.empty())
        addRedundancy(payload);
    return payload;
}

std::optional<VoicePayload> SendStream::describePause(VoicePayload payload, SampleSpan sound) {
    _history.clear();
    _samplesSinceNoise += sound.size();
    const bool pauseBegins = std::exchange(_talking, false);
    // Comfort noise must have the codec's RTP clock.
    const std::optional<uint8_t> type = _clockRate == 8000    ? NoiseType8kHz
                                        : _clockRate == 16000 ? _settings.noiseType16kHz
                                                              : _settings.noiseType32kHz;
    if (!type || (!pauseBegins && _samplesSinceNoise < NoiseInterval))
        return {};
    _samplesSinceNoise = 0;
    payload.type = *type;
    payload.data = describeNoise(sound);
    return payload;
}

void SendStream::addRedundancy(VoicePayload& payload) {
    const size_t copies = _settings.fec == FecMode::WithoutVideo ? 2 : 1;
    _history.push_back(payload);
    while (_history.size() > copies + 1)
        _history.pop_front();

    std::vector<rtp::RedBlock> blocks;
    size_t length = 0;
    for (auto sent = _history.rbegin(); sent != _history.rend(); ++sent) {
        length += sent->data.size();
        if (blocks.empty() || length <= MaxRedLength)
            blocks.insert(blocks.begin(), {sent->type, payload.timestamp - sent->timestamp, sent->data});
    }
    payload.data = rtp::writeRed(blocks);
    payload.type = *_settings.redType;
}

} // namespace qivmme::audio
