#pragma once

#include "rtc/media/api/VoEExternalMedia.h"
#include "rtc/media/sound/Resampler.h"

#include <mutex>

namespace qivmme::audio {

/// The sound that has been written to a feed and waits to be mixed in. Any thread may call.
class FeedQueue {
public:
    explicit FeedQueue(bool mixes) : _mixes(mixes) {}

    /// Else it takes the place of the sound that is there.
    bool mixes() const { return _mixes; }
    void write(SampleSpan sound);
    /// After it has run dry it is silent for 40 ms more, in which a writer that keeps time less exactly gets ahead.
    /// What keeps waiting has been left over by a reader that stood still, and is dropped, since it delays all the
    /// rest.
    Frame read();

private:
    void dropLeftOver();

    const bool _mixes;
    std::mutex _mutex;
    Samples _waiting;
    int _framesToWait = 0;
    size_t _leastWaiting = SIZE_MAX;
    int _framesSinceDrop = 0;
};

/// The writer's end. It owns the queue, so the mixer loses it with the feed.
class Feed final : public SoundFeed {
public:
    Feed(int sampleRate, bool mixes) : _resampler(sampleRate, SampleRate), _queue(std::make_shared<FeedQueue>(mixes)) {}

    void write(SampleSpan samples) override { _queue->write(_resampler.convert(samples)); }
    std::weak_ptr<FeedQueue> queue() const { return _queue; }

private:
    Resampler _resampler;
    std::shared_ptr<FeedQueue> _queue;
};

} // namespace qivmme::audio
