#include "rtc/media/audio/codecs/Codecs.h"

#include "rtc/media/audio/codecs/Aac.h"
#include "rtc/media/audio/codecs/Amr.h"
#include "rtc/media/audio/codecs/ComfortNoise.h"
#include "rtc/media/audio/codecs/Dtmf.h"
#include "rtc/media/audio/codecs/G729.h"
#include "rtc/media/audio/codecs/Opus.h"
#include "rtc/media/audio/codecs/Waveform.h"
#include "rtc/media/audio/files/AdtsFile.h"
#include "rtc/media/audio/files/AmrFile.h"
#include "rtc/media/audio/files/OpusFile.h"
#include "rtc/media/sound/WavFile.h"
#include "rtc/src/toolbox/Text.h"

#include <algorithm>

namespace qivmme::audio {
namespace {

template <AmrBand Band>
KnownCodec amr(std::string_view name, KnownCodec::Record record) {
    return {.name = name,
            .records = {record},
            .sampleRates = {record.sampleRate},
            .frameMs = 20,
            .changesBitRate = true,
            .makeEncoder = [](const AudioCodec&) { return makeAmrEncoder(Band); },
            .makeDecoder = [](const AudioCodec&, AmrFormat format) { return makeAmrDecoder(Band, format); },
            .makeWriter = [](OutputFile file,
                             const AudioCodec& codec) { return writeAmrFile(std::move(file), Band, codec.bitRate); }};
}

template <SampleCoding InPackets, SampleCoding InFiles>
KnownCodec samples(std::string_view name, std::vector<KnownCodec::Record> records, std::vector<int> sampleRates) {
    return {.name = name,
            .records = std::move(records),
            .sampleRates = std::move(sampleRates),
            .bytesPerSample = bytesPerSample(InPackets),
            .makeEncoder = [](const AudioCodec& codec) { return makeSampleEncoder(InPackets, codec.sampleRate); },
            .makeDecoder = [](const AudioCodec& codec,
                              AmrFormat) { return makeSampleDecoder(InPackets, codec.sampleRate); },
            .makeWriter = [](OutputFile file,
                             const AudioCodec& codec) { return writeWav(std::move(file), InFiles, codec.sampleRate); }};
}

const std::vector<KnownCodec>& knownCodecs() {
    using enum KnownCodec::Content;
    using enum SampleCoding;
    static const auto& known = *new std::vector<KnownCodec>{
        {.name = "opus",
         .records = {{116, 16000, 320, 24000}},
         .sampleRates = {8000, 12000, 16000, 24000, 48000},
         .clockRate = 48000,
         .maxChannels = 2,
         .frameMs = 20,
         .shortPacketMs = 10,
         .changesBitRate = true,
         .makeEncoder = [](const AudioCodec&) { return makeOpusEncoder(); },
         .makeDecoder = [](const AudioCodec&, AmrFormat) { return makeOpusDecoder(); },
         .makeWriter = [](OutputFile file,
                          const AudioCodec& codec) { return writeOpusFile(std::move(file), codec.bitRate); }},
        {.name = "AAC",
         .records = {{111, AacSampleRate, AacFrameSize, 32000}},
         .sampleRates = {AacSampleRate},
         .frameMs = AacFrameSize * 1000 / AacSampleRate,
         .hasFixedPackets = true,
         .bareFormat = "adts",
         .makeEncoder = [](const AudioCodec& codec) { return makeAacEncoder(codec.bitRate); },
         .makeWriter = [](OutputFile file,
                          const AudioCodec& codec) { return writeAdtsFile(std::move(file), codec.bitRate); }},
        amr<AmrBand::Narrow>("AMR", {103, 8000, 160, 12200}),
        amr<AmrBand::Wide>("AMR-WB", {104, 16000, 320, 23850}),
        samples<MuLaw, MuLaw>("PCMU", {{0, 8000, 160, 64000}}, {8000}),
        samples<ALaw, ALaw>("PCMA", {{8, 8000, 160, 64000}}, {8000}),
        {.name = "G722",
         .records = {{9, 16000, 320, 64000}},
         .sampleRates = {8000, 16000},
         .clockRate = 8000,
         .makeEncoder = [](const AudioCodec&) { return makeG722Encoder(); },
         .makeDecoder = [](const AudioCodec&, AmrFormat) { return makeG722Decoder(); }},
        {.name = "G729AB",
         .records = {{18, 8000, 160, 8000}},
         .sampleRates = {8000},
         .makeEncoder = [](const AudioCodec&) { return makeG729Encoder(); },
         .makeDecoder = [](const AudioCodec&, AmrFormat) { return makeG729Decoder(); }},
        {.name = "telephone-event",
         .records = {{108, 8000, 160, 0}},
         .content = Keys,
         .makeDecoder = [](const AudioCodec&, AmrFormat) { return makeTelephoneEventDecoder(); }},
        {.name = "red", .records = {{127, 8000, 160, 0}}, .content = Redundancy},
        {.name = "CN",
         .records = {{13, 8000, 240, 0}},
         .content = Noise,
         .makeDecoder = [](const AudioCodec&, AmrFormat) { return makeComfortNoiseDecoder(); }},
        samples<Linear16BigEndian, Linear16LittleEndian>(
            "L16", {{107, 16000, 320, 256'000}, {109, 32000, 640, 512'000}}, {8000, 16000, 32000}),
    };
    return known;
}

} // namespace

const std::vector<AudioCodec>& listedCodecs() {
    static const auto& listed = *new std::vector<AudioCodec>([] {
        std::vector<AudioCodec> codecs;
        for (const KnownCodec& known : knownCodecs())
            for (const auto& [payloadType, sampleRate, packetSize, bitRate] : known.records)
                codecs.push_back({std::string(known.name), payloadType, sampleRate, packetSize, 1, bitRate});
        return codecs;
    }());
    return listed;
}

const KnownCodec* findCodec(const AudioCodec& codec) {
    for (const KnownCodec& known : knownCodecs())
        if (rtc::equalsIgnoringCase(known.name, codec.name) &&
            (known.sampleRates.empty() || std::ranges::count(known.sampleRates, codec.sampleRate) != 0))
            return &known;
    return nullptr;
}

int rtpClockRate(const AudioCodec& codec) {
    constexpr int BareFrameClock = 90000;
    const KnownCodec& known = *findCodec(codec);
    if (!codec.format.empty() && codec.format == known.bareFormat)
        return BareFrameClock;
    return known.clockRate != 0 ? known.clockRate : codec.sampleRate;
}

int packetSamples(const AudioCodec& codec) {
    const KnownCodec& known = *findCodec(codec);
    return known.hasFixedPackets ? known.frameMs * SamplesPerMs
                                 : static_cast<int>(int64_t{codec.packetSize} * SampleRate / codec.sampleRate);
}

bool takesPackets(const AudioCodec& codec, int samples) {
    constexpr int MaxPacketMs = 120;
    constexpr int MaxPayloadLength = 1300;
    const KnownCodec& known = *findCodec(codec);
    const int64_t length = int64_t{samples} * codec.sampleRate / SampleRate * known.bytesPerSample;
    return samples > 0 && samples <= MaxPacketMs * SamplesPerMs && length <= MaxPayloadLength &&
           (samples % (known.frameMs * SamplesPerMs) == 0 || samples == known.shortPacketMs * SamplesPerMs);
}

std::unique_ptr<Encoder> makeEncoder(const AudioCodec& codec) {
    const KnownCodec* const known = findCodec(codec);
    const bool canSend = known && known->makeEncoder && codec.channels >= 1 && codec.channels <= known->maxChannels &&
                         takesPackets(codec, packetSamples(codec));
    return canSend ? known->makeEncoder(codec) : nullptr;
}

std::unique_ptr<Decoder> makeDecoder(const AudioCodec& codec, AmrFormat amrFormat) {
    const KnownCodec* const known = findCodec(codec);
    return known && known->makeDecoder ? known->makeDecoder(codec, amrFormat) : nullptr;
}

} // namespace qivmme::audio
