#include "rtc/src/Common/transport/BlockageWatch.h"

#include <algorithm>

namespace Common {
namespace {

constexpr int LongestPatienceMs = 8000;

} // namespace

BlockageWatch::Verdict BlockageWatch::judge(bool tcpHasAnswered, unsigned now) {
    if (!_isRunning)
        return ask(now);
    const bool isTimeUp = int(now - _askedAt) >= _patience;
    if (!tcpHasAnswered) {
        _wasOut |= isTimeUp;
        return Verdict::None;
    }
    if (!_wasOut)
        return isTimeUp ? Verdict::Blocked : Verdict::None;
    // The network is back, or only slow. TCP happened to repeat the question first, so both are asked again.
    _patience = uint16_t(std::min(2 * _patience, LongestPatienceMs));
    return ask(now);
}

BlockageWatch::Verdict BlockageWatch::ask(unsigned now) {
    _askedAt = now;
    _isRunning = true;
    _wasOut = false;
    return Verdict::Ask;
}

} // namespace Common
