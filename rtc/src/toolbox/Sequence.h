#pragma once

#include <concepts>
#include <cstdint>
#include <optional>
#include <type_traits>

// Counters that wrap around, such as RTP sequence numbers and time stamps.
namespace rtc {

/// How far `a` is ahead of `b`, the shorter way round; negative when it is behind.
template <std::unsigned_integral T>
constexpr std::make_signed_t<T> wrappingDistance(T a, T b) {
    return static_cast<std::make_signed_t<T>>(static_cast<T>(a - b));
}

template <std::unsigned_integral T>
constexpr bool isNewer(T a, T b) {
    return wrappingDistance(a, b) > 0;
}

/// Extends a counter to 64 bits by taking each value to be the one nearest to the newest so far. The first value stays
/// as it is, so one from before it may come out negative.
template <std::unsigned_integral T>
class Unwrapper {
public:
    int64_t unwrap(T value) {
        const int64_t extended = peek(value);
        if (!_newest || extended > *_newest)
            _newest = extended;
        return extended;
    }
    /// The same without remembering the value.
    int64_t peek(T value) const {
        return _newest ? *_newest + wrappingDistance(value, static_cast<T>(*_newest)) : value;
    }
    std::optional<int64_t> newest() const { return _newest; }

private:
    std::optional<int64_t> _newest;
};

} // namespace rtc
