#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <optional>

// Redundant payloads (RFC 2198).
namespace qivmme::rtp {

struct RedBlock {
    uint8_t payloadType = 0;
    /// How much older it is than the packet's time stamp; 0 for the primary block.
    uint32_t timestampOffset = 0;
    rtc::ByteSpan data;
};

/// The primary block comes last. A redundant one that the format can't hold (older than 16383 units, or longer than
/// 1023 bytes) is left out.
rtc::Bytes writeRed(std::span<const RedBlock> blocks);

/// The blocks point into `payload`, the primary one last. None for a malformed payload.
std::optional<std::vector<RedBlock>> parseRed(rtc::ByteSpan payload);

} // namespace qivmme::rtp
