#pragma once

#include "rtc/media/devices/audio/TestSound.h"
#include "rtc/media/sound/Samples.h"
#include "rtc/src/util/Json.h"

#include <deque>
#include <map>
#include <mutex>

namespace peers {

/// A headless member's devices: it speaks and shows the test sources, and takes note of what it hears and sees. Where
/// the setting "member.sound" is "system", it speaks and hears through the system's sound devices, and takes no note.
class Senses {
public:
    /// The `voice` is played in a loop. The camera's size is the settings "member.width" and "member.height".
    Senses(const std::string& name, qivmme::audio::Samples voice);
    ~Senses();

    /// Empty for a file that can't be read.
    static qivmme::audio::Samples readVoice(const std::string& wavPath);
    /// A sound that comes and goes, so that nothing takes it for noise.
    static qivmme::audio::Samples hum();

    /// Speaks this once in place of the voice, and is silent from then on.
    void say(qivmme::audio::Samples words);
    void startCamera();
    /// Watches that render id, whose pictures should come from the test camera of that name.
    void lookAt(const std::string& renderId, const std::string& name);

    /// Of the time since the last report. "sees" has for each name its "frames", how many of them were "recognised" by
    /// their stamp, and of the last one "width", "height" and "ageMs". "hears" has "seconds" and "levelDb". The sound
    /// itself, at most the last half minute of it, is written to `wavPath` unless that is empty.
    ///
    /// For measurements, with times in milliseconds of the machine's steady clock: "shown" has the time and the age of
    /// each recognised picture; "startMs" is when the first sample of the sound was played, and "voiceStartMs" when the
    /// voice's was first spoken; "packets" and "concealedMs" are counted since the open streams began.
    rtc::Json report(const std::string& wavPath);

private:
    class Eye;

    void speak(std::span<int16_t> block);
    void listen(qivmme::audio::SampleSpan block);

    std::map<std::string, std::unique_ptr<Eye>> _eyes;

    std::mutex _soundMutex;
    qivmme::audio::Samples _voice;
    bool _repeatsVoice = true;
    size_t _voicePosition = 0;
    std::deque<int16_t> _heard;
    size_t _heardCount = 0;
    /// When each device began, as told by the most punctual of its blocks since the last report.
    std::optional<double> _microphoneStartMs;
    std::optional<double> _speakerStartMs;
    std::optional<qivmme::TestSound> _testSound;
};

} // namespace peers
