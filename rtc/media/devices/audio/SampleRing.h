#pragma once

#include "rtc/media/sound/Samples.h"

#include <algorithm>
#include <atomic>

namespace qivmme::audio {

/// Half a second of sound between one writing and one reading thread, without a lock or an allocation.
class SampleRing {
public:
    static constexpr size_t Capacity = 8192;

    size_t size() const { return _written - _read; }

    /// Gives how many samples had room.
    size_t write(SampleSpan sound) {
        const size_t count = std::min(sound.size(), Capacity - size());
        const size_t start = _written;
        for (size_t i = 0; i < count; ++i)
            _samples[(start + i) % Capacity] = sound[i];
        _written += count;
        return count;
    }

    /// Gives how many samples were there.
    size_t read(std::span<int16_t> sound) {
        const size_t count = std::min(sound.size(), size());
        const size_t start = _read;
        for (size_t i = 0; i < count; ++i)
            sound[i] = _samples[(start + i) % Capacity];
        _read += count;
        return count;
    }

    /// For the reader too.
    size_t skip(size_t count) {
        count = std::min(count, size());
        _read += count;
        return count;
    }

private:
    std::array<int16_t, Capacity> _samples{};
    std::atomic<size_t> _written = 0;
    std::atomic<size_t> _read = 0;
};

} // namespace qivmme::audio
