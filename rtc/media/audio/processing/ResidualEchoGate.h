#pragma once

#include "rtc/media/sound/Samples.h"

namespace qivmme::audio {

/// Turns the filter's output down to the room's background while it holds nothing but the rest of the echo. The
/// filter takes ten seconds and more to settle; this keeps the echo from being heard meanwhile. Sound that is well
/// above what the filter usually leaves is the near talker's, and passes.
class ResidualEchoGate {
public:
    /// `heard` is the microphone's frame before the filter.
    void process(const Frame& heard, Frame& filtered);

    /// Whether the filter has lately taken most of the echo out. It can't be told while the near end talks too.
    bool filterWorks() const { return _successRate > 0.5f; }

private:
    // In dB: the echo that the filter took out, held for the room's ringing; what it leaves of that; the background.
    float _echo = 0;
    float _usualLeak = -20;
    float _background = 0;
    float _successRate = 0;
    int _framesToStayOpen = 0;
    float _gain = 1;
};

} // namespace qivmme::audio
