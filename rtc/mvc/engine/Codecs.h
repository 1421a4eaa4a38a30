#pragma once

#include "rtc/media/api/VoECodec.h"
#include "rtc/mvc/MvcCodec.h"

// Between the component's codec records and the engine's list of codecs.
namespace rtc::mvc {

struct MvcwCdcEntry {
    MvcCdcCfg codec;
    /// The name under which the engine lists it.
    std::string engineName;
};

using CodecTable = std::vector<MvcwCdcEntry>;

/// What a new stream starts with: those of the known codecs that the engine has, with the engine's values.
CodecTable defaultCodecs(qivmme::VoECodec& engine);

/// The first that the engine lists under that name and, unless it is 0, with that sample rate.
std::optional<qivmme::AudioCodec> findEngineCodec(qivmme::VoECodec& engine, std::string_view name, int sampleRate = 0);
/// The entry's engine codec, with the entry's values.
std::optional<qivmme::AudioCodec> engineCodecOf(qivmme::VoECodec& engine, const MvcwCdcEntry& entry);
/// The codec that a recording of that MVC_FILE_TYPE is written with.
std::optional<qivmme::AudioCodec> GetCodecByType(qivmme::VoECodec& engine, uint32_t fileType, bool adts);

/// Rounds the packet time and the bit rate to what the codec can do. Gives a complaint when there is no such value.
std::optional<std::string> normalise(MvcCdcCfg& codec);
/// Whether a stream takes the record's packet time.
bool hasUsablePacketTime(const MvcCdcCfg& codec);

} // namespace rtc::mvc
