#include "rtc/media/audio/mixing/Feed.h"

namespace qivmme::audio {
namespace {

constexpr size_t MaxWaiting = 2 * SampleRate;
constexpr int HeadStartFrames = 4;
constexpr size_t HeadStart = HeadStartFrames * FrameSamples;
constexpr int FramesBetweenDrops = 200;
constexpr size_t LargestLead = 100 * SamplesPerMs;

} // namespace

void FeedQueue::write(SampleSpan sound) {
    const std::lock_guard lock(_mutex);
    append(_waiting, sound);
    if (_waiting.size() > MaxWaiting)
        _waiting.erase(_waiting.begin(), _waiting.end() - MaxWaiting);
}

Frame FeedQueue::read() {
    const std::lock_guard lock(_mutex);
    if (_waiting.empty())
        _framesToWait = HeadStartFrames;
    if (_framesToWait > 0) {
        _framesToWait -= !_waiting.empty();
        return {};
    }
    dropLeftOver();
    return takeFrame(_waiting);
}

void FeedQueue::dropLeftOver() {
    _leastWaiting = std::min(_leastWaiting, _waiting.size());
    if (++_framesSinceDrop < FramesBetweenDrops)
        return;
    if (_leastWaiting > LargestLead)
        _waiting.erase(_waiting.begin(), _waiting.begin() + std::ptrdiff_t(_leastWaiting - HeadStart));
    _leastWaiting = SIZE_MAX;
    _framesSinceDrop = 0;
}

} // namespace qivmme::audio
