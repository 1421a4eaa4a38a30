#include "rtc/mvd/stream/RenderWatch.h"

namespace rtc::mvd {

bool RenderWatch::onRenderFrameRate(int frameRate, int64_t now) {
    const bool begins = !_lastReport || now - *_lastReport > 2;
    _lastReport = now;
    _frozen = frameRate == 0;
    if (!_frozen)
        _lastRendered = now;
    return begins;
}

bool RenderWatch::takeKeyFrameRequest(int64_t now) {
    // A key frame takes longer to arrive on a narrow path.
    const int64_t pause = _incomingKbps < 300 ? 5 : _incomingKbps < 500 ? 4 : 3;
    if (_incomingKbps <= 20 || !_frozen || !_lastRendered || now - *_lastRendered <= pause)
        return false;
    _lastRendered = now;
    return true;
}

} // namespace rtc::mvd
