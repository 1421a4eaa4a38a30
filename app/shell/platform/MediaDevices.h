#pragma once

#include "app/base/Signal.h"
#include "app/shell/platform/Replaceable.h"

namespace mirovo {

/// Microphone, speaker and camera, and the audio session in which the app shares them with others. On a
/// desktop this class as it stands is the real thing: the device layer needs no start, and the sound server mixes the
/// programs and chooses the output.
class MediaDevices : public Replaceable<MediaDevices> {
public:
    enum class Interruption { Ended, Began };

    virtual void initAudio() {}
    virtual void initVideo() {}

    /// Another program has taken the audio away, or given it back.
    virtual Signal<Interruption> interruptions() const { return Signal<Interruption>::never(); }
    virtual void setCategoryPlayAndRecord() {}
    /// Sends the sound to the loudspeaker, or leaves the choice to the system again; false when that fails.
    virtual bool overrideOutputToSpeaker(bool /*on*/) { return true; }
};

} // namespace mirovo
