#pragma once

#include "rtc/src/zos/PlainLoop.h"
#include "tests/support/TempDir.h"

#include <memory>
#include <string>

namespace support {

/// A started runtime whose main thread is the test's own: nothing runs there until the test turns loop(). The device
/// id and the log folder are in `folder`.
class ZosRuntime {
public:
    explicit ZosRuntime(bool timerActive = false);
    ~ZosRuntime();

    /// Turns the loop until other threads have made `condition` true.
    [[nodiscard]] bool runUntil(const std::function<bool()>& condition);
    /// Whether a log line so far contains the text.
    bool logged(std::string_view text) const;

    const TempDir folder;
    rtc::PlainLoop& loop() { return *_loop; }

private:
    struct Lines;

    const std::shared_ptr<rtc::PlainLoop> _loop = std::make_shared<rtc::PlainLoop>();
    const std::shared_ptr<Lines> _lines;
};

} // namespace support
