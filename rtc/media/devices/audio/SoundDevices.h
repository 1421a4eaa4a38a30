#pragma once

#include "rtc/media/devices/audio/SoundPath.h"
#include "rtc/src/toolbox/Immortal.h"

#include <atomic>

namespace qivmme::audio {

/// The process's sound devices: what the Mdl_Audio calls set, and the voice engine looks at on each tick.
struct SoundDevices {
    static SoundDevices& shared() { return rtc::immortal<SoundDevices>(); }

    /// Wakes the voice engines, which do so seldom while there is neither a channel nor a device.
    WakeUp wakeUp;
    SoundPath microphone{Direction::Input, wakeUp};
    SoundPath speaker{Direction::Output, wakeUp};
    /// The processing that a phone's system does for its microphone; here the engine does it.
    std::atomic<bool> cancelsEcho = false;
    std::atomic<bool> controlsGain = false;
    std::atomic<bool> interrupted = false;
};

} // namespace qivmme::audio
