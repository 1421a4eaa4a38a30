#pragma once

#include "rtc/media/sound/Samples.h"

namespace qivmme::audio {

/// Mean power in dB; 0 for silence, and 90 for the loudest.
float decibelsOf(const Frame& frame);

/// Turns the microphone down to the room's background while it holds nothing but the rest of an echo.
class ResidualEchoGate {
public:
    enum class Near {
        Silent,
        InDoubt, ///< all that is heard may be an echo that isn't cancelled
        Talks,
    };

    /// Must have every frame as it was heard, so that the background is known.
    void listen(const Frame& heard);
    void process(Frame& frame, Near near);

private:
    float _backgroundDb = 90;
    int _framesToStayOpen = 0;
    float _gain = 1;
};

} // namespace qivmme::audio
