#pragma once

#include <cstdint>
#include <span>

namespace Common::channel {

using Bytes = std::span<const uint8_t>;

/// A packet's number. It wraps, so compare only with the functions below.
using Seqno = uint16_t;

/// a - b, for numbers that lie less than half the range apart.
constexpr int dlta_ushort(uint16_t a, uint16_t b) {
    return static_cast<int16_t>(a - b);
}

constexpr bool isAfter(Seqno a, Seqno b) {
    return dlta_ushort(a, b) > 0;
}

/// A reading of getCurTicks(), in milliseconds. It wraps too: `now - then` is the only sound use.
using Ticks = uint32_t;

/// What one kbps carries in a second.
constexpr int BytesPerKbit = 128;

/// Both ends of a channel must be in the same mode.
enum class Mode {
    Reliable,
    /// Adds a time echo to every packet, repeats eagerly and probes with padding.
    Realtime,
};

} // namespace Common::channel
