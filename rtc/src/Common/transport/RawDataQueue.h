#pragma once

#include "Common/Stream.h"
#include "rtc/src/Common/transport/Backlog.h"

#include <deque>
#include <mutex>
#include <optional>

namespace Common {

/// The raw data of a connection on its way to the one job that delivers it. Any thread may use it.
class RawDataQueue {
public:
    struct Entry {
        int first, second;
        Stream data;
        Backlog::Share share;
    };

    /// True when the caller has to start the job.
    bool push(Entry entry) {
        std::lock_guard lock(_mutex);
        _entries.push_back(std::move(entry));
        return !std::exchange(_hasJob, true);
    }

    /// Nothing ends the job.
    std::optional<Entry> pop() {
        std::lock_guard lock(_mutex);
        _hasJob = !_entries.empty();
        if (!_hasJob)
            return std::nullopt;
        std::optional entry(std::move(_entries.front()));
        _entries.pop_front();
        return entry;
    }

private:
    std::mutex _mutex;
    std::deque<Entry> _entries;
    bool _hasJob = false;
};

} // namespace Common
