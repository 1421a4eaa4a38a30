#pragma once

#include <cstdint>

// A data body holds any number of short messages, each behind a 2-byte length, and then at most one fragment, which
// is one of these markers and the rest of the body.
namespace Common::channel {

constexpr uint8_t ContinuedFragment = 0xFE;
constexpr uint8_t FinalFragment = 0xFF;

/// The largest message.
constexpr int DATA_MAX_SIZE = 0x100000;

} // namespace Common::channel
