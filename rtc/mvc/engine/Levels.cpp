#include "rtc/mvc/engine/Levels.h"

#include "rtc/mvc/engine/Refusals.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace rtc::mvc {

using qivmme::AllChannels;
using qivmme::VoEVolumeControl;

namespace {

int doesNothing(const char* operation = __builtin_FUNCTION()) {
    warnObsolete(operation);
    return ZOS_OK;
}

} // namespace

uint32_t speechLevelOf(unsigned peak) {
    if (peak < 9)
        return peak;
    if (peak < 32)
        return 9 + (peak - 8) / 2;
    const unsigned exponent = std::bit_width(peak) - 1;
    return 8 * (exponent - 4) + 13 + (peak >> (exponent - 2));
}

int Levels::SpkSetVol(uint32_t) {
    return doesNothing();
}

int Levels::SpkSetMute(bool) {
    return doesNothing();
}

int Levels::MicSetVol(uint32_t) {
    return doesNothing();
}

int Levels::MicSetMute(bool) {
    return doesNothing();
}

int Levels::SpkGetVol(uint32_t& percent) const {
    return volume(&VoEVolumeControl::GetSpeakerVolume, percent, "get speaker volume.");
}

int Levels::SpkGetMaxVol(uint32_t& percent) const {
    return volume(&VoEVolumeControl::MaxSpeakerVolume, percent, "get speaker max volume.");
}

int Levels::MicGetVol(uint32_t& percent) const {
    return volume(&VoEVolumeControl::GetMicVolume, percent, "get mic volume.");
}

int Levels::volume(VolumeQuery query, uint32_t& percent, const char* action, const char* operation) const {
    warnObsolete(operation);
    unsigned reported = 0;
    if (failed((_control.*query)(reported), action, operation))
        return ZOS_FAILED;
    const unsigned valid = std::clamp(reported, 1u, 255u);
    if (valid != reported)
        refuse("got error volume.", operation);
    percent = std::lround(valid * 100 / 255.0);
    return ZOS_OK;
}

int Levels::SpkSetDigitalMute(bool mute) {
    return checked(_control.SetOutputMute(AllChannels, mute), "set speaker mute.");
}

int Levels::SpkGetDigitalMute(bool& mute) const {
    return checked(_control.GetOutputMute(AllChannels, mute), "get speaker mute.");
}

int Levels::SetRec(bool on) {
    if (failed(_control.SetInputMute(AllChannels, !on), on ? "start Rec." : "stop Rec."))
        return ZOS_FAILED;
    _recording = on;
    return ZOS_OK;
}

int Levels::SpkGetLv(int channel, uint32_t& level) const {
    unsigned peak = 0;
    const int result = checked(_control.GetSpeechOutputLevelFullRange(channel, peak), "get speaker speech level.");
    level = speechLevelOf(peak);
    return result;
}

int Levels::MicGetLv(uint32_t& level) const {
    unsigned peak = 0;
    const int result = checked(_control.GetSpeechInputLevelFullRange(peak), "get mic speech level.");
    level = speechLevelOf(peak);
    return result;
}

int Levels::SpkSetScale(float scale) {
    return Zos_Result(_control.SetChannelOutputVolumeScaling(AllChannels, scale) == 0);
}

int Levels::MicSetScale(float scale) {
    return Zos_Result(_control.SetChannelInputVolumeScaling(AllChannels, scale) == 0);
}

int Levels::SpkGetScale(int channel, float& scale) const {
    return checked(_control.GetChannelOutputVolumeScaling(channel, scale), "get speaker scale.");
}

int Levels::MicGetScale(int channel, float& scale) const {
    return checked(_control.GetChannelInputVolumeScaling(channel, scale), "get mic scale.");
}

} // namespace rtc::mvc
