#pragma once

#include "rtc/media/audio/channel/VoiceChannel.h"
#include "rtc/media/audio/processing/MicrophoneProcessor.h"

namespace qivmme::audio {

/// All that the engine does to sound between the devices and the channels. It has no thread and no lock.
///
///     microphone -> echo, noise, gain -> input stage -> each channel
///     sum of the channels -> output stage -> speaker, and the echo canceller's reference
class Mixer {
public:
    static constexpr unsigned FullVolume = 255;

    /// `audible` is false while no speaker plays the frame.
    Frame render(bool audible, TappedFrames& tapped);
    /// None while there is no microphone.
    void capture(std::optional<Frame> microphone, int64_t nowMs, TappedFrames& tapped);

    std::map<int, std::unique_ptr<VoiceChannel>>& channels() { return _channels; }
    SoundStages& stages() { return _stages; }
    MicrophoneProcessor& processor() { return _processor; }
    /// They hear the microphone as it leaves the echo canceller.
    Taps& echoTaps() { return _echoTaps; }

    void playTone(std::optional<DtmfTone> tone) { _tone = tone; }
    unsigned speakerVolume() const { return _speakerVolume; }
    void setSpeakerVolume(unsigned volume) { _speakerVolume = volume; }

private:
    struct Rendered {
        VoiceChannel* channel;
        Frame frame;
    };

    static void relay(const std::vector<Rendered>& rendered);

    std::map<int, std::unique_ptr<VoiceChannel>> _channels;
    SoundStages _stages;
    MicrophoneProcessor _processor;
    Taps _echoTaps;
    std::optional<DtmfTone> _tone;
    unsigned _speakerVolume = FullVolume;
};

} // namespace qivmme::audio
