#pragma once

#include <cstdint>
#include <optional>

namespace rtc::mvd {

/// Follows a stream's render reports: tells when rendering begins, and when the picture has stood still for so long,
/// though data arrives, that a key frame is worth asking for. It is given the time, in whole seconds.
class RenderWatch {
public:
    /// True for the first report, and for one after a gap.
    bool onRenderFrameRate(int frameRate, int64_t now);
    void onIncomingRate(int kbps) { _incomingKbps = kbps; }
    /// The next report counts as the first.
    void restart() { _lastReport.reset(); }

    /// True at most once a pause.
    bool takeKeyFrameRequest(int64_t now);

private:
    std::optional<int64_t> _lastReport;
    std::optional<int64_t> _lastRendered;
    bool _frozen = false;
    int _incomingKbps = 0;
};

} // namespace rtc::mvd
