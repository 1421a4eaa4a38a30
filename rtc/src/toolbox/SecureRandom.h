#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <concepts>
#include <string>

// Random numbers from the kernel, for keys, tickets and ids that must not be guessed. Any thread may ask. In the
// tests they are the same in each run.
namespace rtc {

void fillSecureRandom(std::span<uint8_t> bytes);

template <std::unsigned_integral T>
T secureRandom() {
    T value;
    fillSecureRandom({reinterpret_cast<uint8_t*>(&value), sizeof value});
    return value;
}

/// `length` characters, each drawn evenly from `alphabet`.
std::string secureRandomText(size_t length, std::string_view alphabet = "0123456789abcdef");

} // namespace rtc
