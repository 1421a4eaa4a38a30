#pragma once

#include "rtc/media/api/VoiceTypes.h"

namespace qivmme {

/// All calls that take a channel take AllChannels too.
class VoEVolumeControl {
public:
    virtual ~VoEVolumeControl() = default;

    /// A muted channel sends silence in place of the microphone. The mute of all channels is a switch of its own.
    virtual int SetInputMute(int channel, bool mute) = 0;
    virtual int SetOutputMute(int channel, bool mute) = 0;
    virtual int GetOutputMute(int channel, bool& mute) = 0;
    // The system's mixer is the user's and isn't asked: these two always fail.
    virtual int GetSystemInputMute(bool& mute) = 0;
    virtual int GetSystemOutputMute(bool& mute) = 0;

    // The peak of the last 100 ms, 0 to 32767.
    virtual int GetSpeechOutputLevelFullRange(int channel, unsigned& level) = 0;
    virtual int GetSpeechInputLevelFullRange(unsigned& level) = 0;

    // From 0 to 10; 1 changes nothing.
    virtual int SetChannelOutputVolumeScaling(int channel, float scale) = 0;
    virtual int GetChannelOutputVolumeScaling(int channel, float& scale) = 0;
    virtual int SetChannelInputVolumeScaling(int channel, float scale) = 0;
    virtual int GetChannelInputVolumeScaling(int channel, float& scale) = 0;

    // From 0 to 255, of this program's own sound.
    virtual int SetSpeakerVolume(unsigned volume) = 0;
    virtual int GetSpeakerVolume(unsigned& volume) = 0;
    virtual int MaxSpeakerVolume(unsigned& volume) = 0;
    virtual int GetMicVolume(unsigned& volume) = 0;
};

} // namespace qivmme
