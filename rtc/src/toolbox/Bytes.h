#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

namespace rtc {

using Bytes = std::vector<uint8_t>;
using ByteSpan = std::span<const uint8_t>;

enum class ByteOrder { Big, Little };

inline ByteSpan asBytes(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

inline std::string_view asText(ByteSpan bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

} // namespace rtc
