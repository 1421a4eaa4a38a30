#pragma once

#include "rtc/media/api/VoiceTypes.h"
#include "rtc/media/devices/audio/SoundDevice.h"

#include <memory>

struct cubeb;
struct cubeb_stream;

namespace qivmme::audio {

/// A connection to the system's sound: PulseAudio (or PipeWire through it), else ALSA. Each of its calls may hang for
/// ever, so it belongs on a thread that nobody waits for.
class SoundSystem {
public:
    /// Is called on the sound card's thread, where it must neither allocate nor wait.
    class Listener {
    public:
        virtual ~Listener() = default;
        virtual void onCaptured(SampleSpan sound) = 0;
        virtual void onSoundWanted(std::span<int16_t> sound) = 0;
        virtual void onStreamFailed() = 0;
    };

    /// It runs for as long as it lives, which is no longer than its SoundSystem does.
    using Stream = std::unique_ptr<cubeb_stream, void (*)(cubeb_stream*)>;

    SoundSystem();

    /// "pulse" or "alsa"; empty when there is none.
    std::string name() const;
    std::vector<SoundDeviceName> devices(Direction direction) const;
    /// An empty id, like one that is not there, is the default device. Null when there is no device.
    /// A speaker's buffer is the least that the system suggests, and so many samples more.
    Stream start(Direction direction, const std::string& deviceId, Listener& listener, size_t moreBuffer = 0);

    /// Whether the sound server has moved this microphone's stream to what the speaker plays, since none is left.
    bool hasLostMicrophone(const Stream& microphone) const;
    /// What a running speaker's stream holds.
    static int delayMs(const Stream& speaker);

private:
    std::unique_ptr<cubeb, void (*)(cubeb*)> _context;
};

} // namespace qivmme::audio
