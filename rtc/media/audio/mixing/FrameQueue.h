#pragma once

#include "rtc/media/sound/Samples.h"

#include <deque>

namespace qivmme::audio {

/// Carries sound from the speaker's clock over to the microphone's. When the two drift apart a frame is left out, or a
/// silent one put in, now and then.
class FrameQueue {
public:
    void push(const Frame& frame) {
        constexpr size_t MaxFrames = 12;
        if (_frames.size() == MaxFrames)
            _frames.pop_front();
        _frames.push_back(frame);
    }

    Frame pop() {
        if (_frames.empty())
            return {};
        const Frame frame = _frames.front();
        _frames.pop_front();
        return frame;
    }

private:
    std::deque<Frame> _frames;
};

} // namespace qivmme::audio
