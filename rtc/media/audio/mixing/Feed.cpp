#include "rtc/media/audio/mixing/Feed.h"

namespace qivmme::audio {
namespace {

constexpr size_t MaxWaiting = 2 * SampleRate;
constexpr int HeadStartFrames = 4;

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
    else if (_framesToWait == 0)
        return takeFrame(_waiting);
    else
        --_framesToWait;
    return {};
}

} // namespace qivmme::audio
