#pragma once

#include "rtc/media/api/VoEVolumeControl.h"

namespace rtc::mvc {

/// Volumes, mutes and levels. Those that take a channel take qivmme::AllChannels too.
class Levels {
public:
    explicit Levels(qivmme::VoEVolumeControl& control) : _control(control) {}

    // Obsolete: they warn, and the setters change nothing. Volumes are in percent.
    int SpkSetVol(uint32_t percent);
    int SpkGetVol(uint32_t& percent) const;
    int SpkGetMaxVol(uint32_t& percent) const;
    int SpkSetMute(bool mute);
    int MicSetVol(uint32_t percent);
    int MicGetVol(uint32_t& percent) const;
    int MicSetMute(bool mute);

    int SpkSetDigitalMute(bool mute);
    int SpkGetDigitalMute(bool& mute) const;

    /// The microphone of all streams.
    int SetRec(bool on);
    bool GetRec() const { return _recording; }

    /// From 0 to 100.
    int SpkGetLv(int channel, uint32_t& level) const;
    int MicGetLv(uint32_t& level) const;

    /// For all channels; a stream keeps its own.
    int SpkSetScale(float scale);
    int MicSetScale(float scale);
    int SpkGetScale(int channel, float& scale) const;
    int MicGetScale(int channel, float& scale) const;

private:
    using VolumeQuery = int (qivmme::VoEVolumeControl::*)(unsigned&);

    int volume(VolumeQuery query, uint32_t& percent, const char* action,
               const char* operation = __builtin_FUNCTION()) const;

    qivmme::VoEVolumeControl& _control;
    bool _recording = true;
};

/// A peak of 0 to 32767 on a scale of 0 to 100: linear at first, then 8 for each doubling.
uint32_t speechLevelOf(unsigned peak);

} // namespace rtc::mvc
