#pragma once

#include "rtc/media/video/codecs/Coding.h"

namespace qivmme {

struct ListedCodec {
    VideoCodecType type;
    std::string_view name;
    /// The one it has unless it is given another.
    int payloadType;
    /// Null for raw pictures, which only films use, and for what merely wraps or protects the packets.
    const Coding* coding = nullptr;
};

/// The codecs in the order in which the engine lists them.
std::span<const ListedCodec> listedCodecs();
/// Null for a codec without one.
const ListedCodec* findCodec(VideoCodecType type);
const Coding* codingOf(VideoCodecType type);

} // namespace qivmme
