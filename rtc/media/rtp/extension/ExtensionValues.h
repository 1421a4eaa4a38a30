#pragma once

#include "rtc/media/rtp/extension/ExtensionMap.h"
#include "rtc/src/toolbox/Bytes.h"

namespace qivmme::rtp {

/// How the receiver must turn a picture.
struct Orientation {
    uint8_t quarterTurns = 0; ///< clockwise
    bool backCamera = false;
    bool flipped = false;

    uint8_t byte() const { return static_cast<uint8_t>(quarterTurns | backCamera << 3 | flipped << 2); }
    static Orientation fromByte(uint8_t byte) { return {uint8_t(byte & 3), (byte & 8) != 0, (byte & 4) != 0}; }
    bool operator==(const Orientation&) const = default;
};

/// What the receiver of a voice stream tells its sender about the path.
struct AudioArs {
    uint32_t bitrateBps = 0;
    uint8_t loss = 0; ///< of 256

    bool operator==(const AudioArs&) const = default;
};

struct ApplicationItem {
    static constexpr size_t MaxLength = 15;

    uint8_t subtype = 0;
    rtc::Bytes data;

    bool operator==(const ApplicationItem&) const = default;
};

/// The elements that one received packet carried.
struct ExtensionValues {
    std::optional<int32_t> transmissionOffset;
    std::optional<Orientation> orientation;
    std::optional<ApplicationItem> application;
    std::optional<AudioArs> audioArs;
    std::optional<uint16_t> pictureId;

    bool operator==(const ExtensionValues&) const = default;
};

/// Reads the elements of a block, which follow its four bytes of head. It stops at an element that is unknown, has a
/// wrong length or crosses the end, and keeps what it has read before.
ExtensionValues ParseHeaderExtensionElements(const ExtensionMap& map, rtc::ByteSpan elements);

} // namespace qivmme::rtp
