#include "rtc/mvc/engine/Codecs.h"

#include "rtc/mme/MmeProvision.h"
#include "rtc/mvc/MvcSounds.h"
#include "rtc/src/toolbox/Text.h"

#include <algorithm>

MVC_ENCODING GetCdcEncoding(std::string_view name) {
    if (name.starts_with("CN"))
        return MVC_ENCODING_CN;
    if (name.starts_with("AAC"))
        return MVC_ENCODING_AAC;
    if (name.starts_with("AMR"))
        return name == "AMR" ? MVC_ENCODING_AMR : MVC_ENCODING_AMR_WB;
    // The provisioning's table of names lacks the one and has the other.
    if (name == "opus")
        return MVC_ENCODING_OPUS;
    if (name == "parityfec")
        return MVC_ENCODING_UNKNOWN;
    for (int id = 0; id <= MVC_ENCODING_RED; ++id) {
        if (const char* known = Mme_CfgValueName(MME_AUDIO_CODECS, id); known && name == known)
            return MVC_ENCODING(id);
    }
    return MVC_ENCODING_UNKNOWN;
}

namespace rtc::mvc {
namespace {

uint32_t wholeFrames(uint32_t packetTime, uint32_t frameTime) {
    return std::max(packetTime / frameTime, 1u) * frameTime;
}

/// The lowest of the rates that isn't below the wanted one, or else the highest.
uint32_t rateAtLeast(uint32_t wanted, std::initializer_list<uint32_t> rates) {
    return *std::lower_bound(rates.begin(), rates.end() - 1, wanted);
}

} // namespace

CodecTable defaultCodecs(qivmme::VoECodec& engine) {
    CodecTable table;
    for (const std::string name : {"PCMU", "PCMA", "G729", "G722", "AAC", "opus", "AMR", "AMR-WB", "telephone-event"}) {
        const std::string engineName = name == "G729" ? "G729AB" : name;
        const auto codec = findEngineCodec(engine, engineName);
        if (!codec)
            continue;
        const auto clockRate = uint32_t(codec->sampleRate);
        // Half a frame of AAC is what our peers call its packet time.
        const uint32_t packetTime = codec->name == "AAC" ? 16 : uint32_t(codec->packetSize) * 1000 / clockRate;
        table.push_back(
            {{uint32_t(codec->payloadType), name, clockRate, 16, 1, packetTime, uint32_t(codec->bitRate)}, engineName});
    }
    return table;
}

std::optional<qivmme::AudioCodec> findEngineCodec(qivmme::VoECodec& engine, std::string_view name, int sampleRate) {
    for (int index = 0, count = engine.NumOfCodecs(); index < count; ++index) {
        qivmme::AudioCodec codec;
        if (engine.GetCodec(index, codec) == 0 && codec.name == name &&
            (sampleRate == 0 || codec.sampleRate == sampleRate))
            return codec;
    }
    return std::nullopt;
}

std::optional<qivmme::AudioCodec> engineCodecOf(qivmme::VoECodec& engine, const MvcwCdcEntry& entry) {
    auto codec = findEngineCodec(engine, entry.engineName);
    if (codec) {
        codec->payloadType = int(entry.codec.payloadType);
        codec->sampleRate = int(entry.codec.clockRate);
        codec->packetSize = int(uint64_t(entry.codec.clockRate) * entry.codec.packetTime / 1000);
        codec->channels = int(entry.codec.channels);
        codec->bitRate = int(entry.codec.bitRate);
    }
    return codec;
}

std::optional<qivmme::AudioCodec> GetCodecByType(qivmme::VoECodec& engine, uint32_t fileType, bool adts) {
    switch (fileType) {
    case MVC_FILE_PCM:
    case MVC_FILE_WAV:
    case MVC_FILE_WAV_PCM:
        return findEngineCodec(engine, "L16", 16000);
    case MVC_FILE_PCM_32K:
        return findEngineCodec(engine, "L16", 32000);
    case MVC_FILE_WAV_PCMU:
        return findEngineCodec(engine, "PCMU");
    case MVC_FILE_WAV_PCMA:
        return findEngineCodec(engine, "PCMA");
    case MVC_FILE_ILBC:
        return findEngineCodec(engine, "ILBC");
    case MVC_FILE_AMR:
        return findEngineCodec(engine, "AMR");
    case MVC_FILE_OPUS:
        return findEngineCodec(engine, "opus");
    case MVC_FILE_AAC: {
        auto codec = findEngineCodec(engine, "AAC");
        if (codec && adts)
            codec->format = "adts";
        return codec;
    }
    default:
        return std::nullopt;
    }
}

std::optional<std::string> normalise(MvcCdcCfg& codec) {
    uint32_t frameTime = 20;
    switch (GetCdcEncoding(codec.name)) {
    case MVC_ENCODING_UNKNOWN:
        return formatText("invalid codec %s.", codec.name.c_str());
    case MVC_ENCODING_ILBC:
        if (codec.packetTime % 20 != 0 && codec.packetTime % 30 != 0)
            return formatText("iLBC invalid ptime %d.", codec.packetTime);
        return std::nullopt;
    case MVC_ENCODING_ISAC:
        if (codec.packetTime % 30 != 0)
            return formatText("iSAC invalid ptime %d.", codec.packetTime);
        return std::nullopt;
    case MVC_ENCODING_G723:
        frameTime = 30;
        codec.bitRate = rateAtLeast(codec.bitRate, {5300, 6300});
        break;
    case MVC_ENCODING_AAC:
        frameTime = 16;
        break;
    case MVC_ENCODING_G729:
        frameTime = 10;
        break;
    case MVC_ENCODING_AMR:
        codec.bitRate = rateAtLeast(codec.bitRate, {4750, 5150, 5900, 6700, 7400, 7950, 10200, 12200});
        break;
    case MVC_ENCODING_AMR_WB:
        codec.bitRate = rateAtLeast(codec.bitRate, {6600, 8850, 12650, 14250, 15850, 18250, 19850, 23050, 23850});
        break;
    default:
        break;
    }
    codec.packetTime = wholeFrames(codec.packetTime, frameTime);
    return std::nullopt;
}

bool hasUsablePacketTime(const MvcCdcCfg& codec) {
    const auto isOneOf = [&](std::initializer_list<uint32_t> times) {
        return std::ranges::find(times, codec.packetTime) != times.end();
    };
    if (codec.name == "telephone-event")
        return true;
    if ((codec.name == "iLBC" && codec.bitRate == 13300) || codec.name == "iSAC")
        return isOneOf({30, 60});
    if (codec.name == "G729")
        return isOneOf({20, 30, 40, 60, 120});
    if (codec.name == "AAC")
        return isOneOf({16, 32});
    return isOneOf({20, 40, 60, 120});
}

} // namespace rtc::mvc
