#pragma once

#include "Common/Stream.h"
#include "Common/String.h"

#include <deque>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

namespace Common {

/// The answers given lately, by the "__magic" of their requests, so that a request that is sent again is not served
/// again. Any thread may use it.
class CallCache {
public:
    /// Whatever the limits, the oldest answers go when all together take more than this.
    static constexpr size_t MaxBytes = 64 << 20;

    struct Answer {
        int result;
        Stream reply;
    };

    CallCache();

    /// The first answer under a magic stays.
    void add(const String& magic, const String& command, const Stream& params, const Answer& answer);
    /// Only for the very same request.
    std::optional<Answer> find(const String& magic, const String& command, const Stream& params);

    void setLimits(size_t count, unsigned timeoutMs);
    /// Drops the oldest answers until fewer than the limit are left, and none that has timed out.
    void purge();
    void clear();
    size_t size();

private:
    /// Holds copies: a few bytes that shared the block they arrived in would keep all of it alive.
    struct Entry {
        std::string bytes; ///< magic, command, params and reply
        size_t magicSize, commandSize, paramsSize;
        int result;
        unsigned ticks;

        std::string_view magic() const { return {bytes.data(), magicSize}; }
        size_t footprint() const { return bytes.capacity() + 2 * sizeof(Entry); }
    };

    std::string dropOldest();

    std::mutex _mutex;
    std::deque<Entry> _entries; ///< the oldest first
    std::unordered_map<std::string_view, const Entry*> _byMagic;
    size_t _bytes = 0;
    size_t _maxCount = 10000;
    unsigned _timeout = 60000;
};

} // namespace Common
