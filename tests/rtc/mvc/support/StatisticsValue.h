#pragma once

#include "rtc/src/toolbox/Text.h"

namespace support {

/// The value in a row of a statistics text, counted from 1.
inline std::string valueInRow(const std::optional<std::string>& text, size_t row) {
    return std::string(rtc::trimmed(text.value().substr((row - 1) * 36 + 18, 16)));
}

} // namespace support
