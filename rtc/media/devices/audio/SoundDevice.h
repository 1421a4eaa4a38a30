#pragma once

#include "rtc/media/sound/Samples.h"

namespace qivmme::audio {

enum class Direction { Input, Output };

/// A microphone or a speaker as the engine sees it at each tick of its clock. A sound card has a clock of its own, so
/// it has no frame due at some ticks and several at others; no sample is lost or added on the way, which the echo
/// canceller relies on. This base class is the silent device, with one frame a tick.
class SoundDevice {
public:
    virtual ~SoundDevice() = default;

    /// How many frames the microphone has, or the speaker wants.
    virtual int framesDue() { return 1; }
    virtual Frame capture() { return {}; }
    virtual void play(const Frame&) {}

    /// Until a frame that is played now is heard.
    virtual int delayMs() const { return 0; }
    /// A device that a setting names or leaves out isn't missing.
    virtual bool isMissing() const { return false; }
    /// True once for each time that the device was found missing or got lost.
    virtual bool takeFailure() { return false; }
    /// True once for each time that the device was opened, after which the delay of its sound may be another.
    virtual bool takeStart() { return false; }
};

} // namespace qivmme::audio
