#include "rtc/media/audio/codecs/Codecs.h"

#include "rtc/media/audio/codecs/Aac.h"
#include "rtc/media/audio/codecs/Amr.h"
#include "rtc/media/audio/codecs/ComfortNoise.h"
#include "rtc/media/audio/codecs/Opus.h"
#include "rtc/media/audio/codecs/Waveform.h"
#include "rtc/src/toolbox/Text.h"

#include <algorithm>

namespace qivmme::audio {
namespace {

struct Known {
    std::string_view name;
    CodecKind kind;
    /// Empty when any will do.
    std::vector<int> sampleRates;
};

const std::vector<Known>& knownCodecs() {
    static const auto& known = *new std::vector<Known>{
        {"opus", CodecKind::Opus, {8000, 12000, 16000, 24000, 48000}},
        {"AAC", CodecKind::Aac, {AacSampleRate}},
        {"AMR", CodecKind::Amr, {8000}},
        {"AMR-WB", CodecKind::AmrWb, {16000}},
        {"PCMU", CodecKind::Pcmu, {8000}},
        {"PCMA", CodecKind::Pcma, {8000}},
        {"G722", CodecKind::G722, {8000, 16000}},
        {"L16", CodecKind::L16, {8000, 16000, 32000}},
        {"telephone-event", CodecKind::TelephoneEvent, {}},
        {"red", CodecKind::Red, {}},
        {"CN", CodecKind::ComfortNoise, {}},
    };
    return known;
}

bool canSendPacketsOf(const AudioCodec& codec, CodecKind kind) {
    constexpr int MaxPacketMs = 120;
    constexpr int MaxPayloadLength = 1300;
    if (kind == CodecKind::Aac)
        return true;
    const int64_t samples = int64_t{codec.packetSize} * SampleRate / codec.sampleRate;
    const bool takesHalfFrames = kind != CodecKind::Amr && kind != CodecKind::AmrWb && kind != CodecKind::Opus;
    const int step = takesHalfFrames || (kind == CodecKind::Opus && samples == FrameSamples) ? 10 : 20;
    if (samples <= 0 || samples > MaxPacketMs * SamplesPerMs || samples % (step * SamplesPerMs) != 0)
        return false;
    return kind != CodecKind::L16 || 2 * codec.packetSize <= MaxPayloadLength;
}

SampleCoding codingOf(CodecKind kind) {
    if (kind == CodecKind::L16)
        return SampleCoding::Linear16BigEndian;
    return kind == CodecKind::Pcmu ? SampleCoding::MuLaw : SampleCoding::ALaw;
}

} // namespace

const std::vector<AudioCodec>& listedCodecs() {
    static const auto& listed = *new std::vector<AudioCodec>{
        {"opus", 116, 16000, 320, 1, 24000},  {"AAC", 111, 32000, 1024, 1, 32000},
        {"AMR", 103, 8000, 160, 1, 12200},    {"AMR-WB", 104, 16000, 320, 1, 23850},
        {"PCMU", 0, 8000, 160, 1, 64000},     {"PCMA", 8, 8000, 160, 1, 64000},
        {"G722", 9, 16000, 320, 1, 64000},    {"telephone-event", 108, 8000, 160, 1, 0},
        {"red", 127, 8000, 160, 1, 0},        {"CN", 13, 8000, 240, 1, 0},
        {"L16", 107, 16000, 320, 1, 256'000}, {"L16", 109, 32000, 640, 1, 512'000},
    };
    return listed;
}

std::optional<CodecKind> kindOf(const AudioCodec& codec) {
    for (const Known& known : knownCodecs())
        if (rtc::equalsIgnoringCase(known.name, codec.name) &&
            (known.sampleRates.empty() || std::ranges::count(known.sampleRates, codec.sampleRate) != 0))
            return known.kind;
    return {};
}

int rtpClockRate(const AudioCodec& codec) {
    switch (*kindOf(codec)) {
    case CodecKind::Opus:
        return 48000;
    case CodecKind::G722:
        return 8000;
    default:
        return codec.format == "adts" ? 90000 : codec.sampleRate;
    }
}

int packetSamples(const AudioCodec& codec) {
    const int64_t size = kindOf(codec) == CodecKind::Aac ? AacFrameSize : codec.packetSize;
    return static_cast<int>(size * SampleRate / codec.sampleRate);
}

std::unique_ptr<Encoder> makeEncoder(const AudioCodec& codec) {
    const std::optional<CodecKind> kind = kindOf(codec);
    // Opus is always called stereo in a session description, whatever is sent.
    const bool mono = codec.channels == 1 || (kind == CodecKind::Opus && codec.channels == 2);
    if (!kind || !mono || codec.sampleRate <= 0 || !canSendPacketsOf(codec, *kind))
        return nullptr;
    switch (*kind) {
    case CodecKind::Opus:
        return makeOpusEncoder();
    case CodecKind::Aac:
        return makeAacEncoder(codec.bitRate);
    case CodecKind::Amr:
        return makeAmrEncoder(AmrBand::Narrow);
    case CodecKind::AmrWb:
        return makeAmrEncoder(AmrBand::Wide);
    case CodecKind::G722:
        return makeG722Encoder();
    case CodecKind::Pcmu:
    case CodecKind::Pcma:
    case CodecKind::L16:
        return makeSampleEncoder(codingOf(*kind), codec.sampleRate);
    default:
        return nullptr;
    }
}

std::unique_ptr<Decoder> makeDecoder(const AudioCodec& codec, AmrFormat amrFormat) {
    const std::optional<CodecKind> kind = kindOf(codec);
    if (!kind)
        return nullptr;
    switch (*kind) {
    case CodecKind::Opus:
        return makeOpusDecoder();
    case CodecKind::Amr:
        return makeAmrDecoder(AmrBand::Narrow, amrFormat);
    case CodecKind::AmrWb:
        return makeAmrDecoder(AmrBand::Wide, amrFormat);
    case CodecKind::G722:
        return makeG722Decoder();
    case CodecKind::Pcmu:
    case CodecKind::Pcma:
    case CodecKind::L16:
        return makeSampleDecoder(codingOf(*kind), codec.sampleRate);
    case CodecKind::ComfortNoise:
        return makeComfortNoiseDecoder();
    default:
        return nullptr;
    }
}

} // namespace qivmme::audio
