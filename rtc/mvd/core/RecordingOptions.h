#pragma once

#include "rtc/mvd/MvdTypes.h"

#include <memory>
#include <mutex>

namespace rtc::mvd {

/// What all recordings of the component have in common.
class RecordingOptions {
public:
    struct Quality {
        uint32_t frameRate = 20;
        /// 0 low, 1 normal, above that high.
        uint8_t level = 1;
        /// The type of sound file whose codec an AVI recording takes.
        uint8_t audioType = 1;
        bool flag = false;
    };

    /// Changes a picture before it is recorded. It runs like a send callback.
    using Filter = std::function<void(MVD_STREAM_ID id, std::span<uint8_t> i420, int width, int height)>;

    const Quality& quality() const { return _quality; }
    void FileRecSetQuality(const Quality& quality) { _quality = quality; }
    /// In kbit/s.
    uint32_t bitRateFor(uint32_t width, uint32_t height) const;

    /// A recording that was started without a filter stays without one.
    void FileRecSetFilter(Filter filter);
    /// Makes the filter lay a picture, with four bytes R, G, B, A for each pixel, over recordings of its size.
    int FileRecSetOverlay(ByteSpan rgba, int width, int height);
    /// Null when there is none. Any thread may ask.
    std::shared_ptr<const Filter> filter() const;

private:
    Quality _quality;
    mutable std::mutex _filterMutex;
    std::shared_ptr<const Filter> _filter;
};

} // namespace rtc::mvd
