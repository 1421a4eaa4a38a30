#include "peers/room/TcpTransfer.h"

#include <algorithm>

namespace peers {
namespace {

constexpr double TimeoutMs = 1000;

} // namespace

void TcpTransfer::run(double nowMs, const Send& send) {
    takeAcknowledged(nowMs);
    // Nothing comes back any more, as in an outage.
    if (!_underWay.empty() && nowMs - _underWay.back().sentMs > TimeoutMs)
        *this = {};
    while (double(_underWay.size()) < _window)
        _underWay.push_back({nowMs, send()});
}

void TcpTransfer::takeAcknowledged(double nowMs) {
    const auto isBack = [nowMs](const Segment& segment) {
        return segment.acknowledgedMs && *segment.acknowledgedMs <= nowMs;
    };
    // The link keeps the order, so what was sent before an acknowledged segment has arrived too, or is lost.
    const auto unknown = std::find_if(_underWay.rbegin(), _underWay.rend(), isBack).base();
    std::for_each(_underWay.begin(), unknown, [&](const Segment& segment) {
        if (segment.acknowledgedMs) {
            _window += _lastFallMs ? 1 / _window : 1;
        } else if (!_lastFallMs || segment.sentMs > *_lastFallMs) {
            _window = std::max(_window / 2, 2.);
            _lastFallMs = nowMs;
        }
    });
    _underWay.erase(_underWay.begin(), unknown);
}

} // namespace peers
