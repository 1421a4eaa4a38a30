#pragma once

#include "rtc/src/toolbox/Guard.h"

#include <mutex>
#include <vector>

namespace support {

/// An exception that `rtc::guarded` catches fails the running test, except while one of these lives.
class ExpectedExceptions {
public:
    ExpectedExceptions()
        : _previous(rtc::setExceptionWatcher([this](const std::string& line) {
              const std::lock_guard lock(_mutex);
              _lines.push_back(line);
          })) {}
    ~ExpectedExceptions() { rtc::setExceptionWatcher(_previous); }

    /// What has been logged of them so far.
    std::vector<std::string> lines() const {
        const std::lock_guard lock(_mutex);
        return _lines;
    }

private:
    mutable std::mutex _mutex;
    std::vector<std::string> _lines;
    const rtc::ExceptionWatcher _previous;
};

} // namespace support
