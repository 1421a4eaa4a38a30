#pragma once

#include <concepts>
#include <cstddef>
#include <type_traits>

// Integers at an address, with no check of the length. Bytes from outside go through a ByteReader instead.
namespace rtc {

template <std::integral T>
void storeBigEndian(void* to, T value) noexcept {
    const auto bits = static_cast<std::make_unsigned_t<T>>(value);
#pragma GCC unroll 8
    for (std::size_t i = 0; i < sizeof(T); ++i)
        static_cast<unsigned char*>(to)[i] = static_cast<unsigned char>(bits >> 8 * (sizeof(T) - 1 - i));
}

template <std::integral T>
T loadBigEndian(const void* from) noexcept {
    std::make_unsigned_t<T> bits = 0;
#pragma GCC unroll 8
    for (std::size_t i = 0; i < sizeof(T); ++i)
        bits = static_cast<decltype(bits)>(bits << 8 | static_cast<const unsigned char*>(from)[i]);
    return static_cast<T>(bits);
}

} // namespace rtc
