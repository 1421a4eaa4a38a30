#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <array>

// Each throws std::runtime_error when the system's OpenSSL doesn't offer the algorithm. `toHex` makes a text of them.
namespace rtc {

std::array<uint8_t, 16> md5(std::string_view bytes);
std::array<uint8_t, 20> sha1(std::string_view bytes);

} // namespace rtc
