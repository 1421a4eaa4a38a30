#pragma once

#include "rtc/media/audio/mixing/FrameQueue.h"
#include "rtc/media/audio/mixing/SoundStage.h"

namespace qivmme::audio {

/// Both directions of a channel or of the whole engine, and the taps that hear the two together.
class SoundStages {
public:
    SoundStage& input() { return _input; }
    SoundStage& output() { return _output; }

    Taps& taps(TapPoint point) {
        if (point == TapPoint::Call)
            return _callTaps;
        return point == TapPoint::Microphone ? _input.taps() : _output.taps();
    }

    void processOutput(Frame& frame, TappedFrames& tapped) {
        _output.process(frame, tapped);
        if (!_callTaps.empty())
            _played.push(frame);
    }

    void processInput(Frame& frame, TappedFrames& tapped) {
        _input.process(frame, tapped);
        Frame both = _played.pop();
        if (!_callTaps.empty()) {
            mixInto(both, frame);
            _callTaps.write(both, tapped);
        }
    }

private:
    SoundStage _input{SoundStage::Muting::Source};
    SoundStage _output{SoundStage::Muting::Everything};
    Taps _callTaps;
    FrameQueue _played;
};

} // namespace qivmme::audio
