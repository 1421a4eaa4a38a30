#pragma once

#include <string_view>

// The microphone and speaker paths of the device layer (library rtc_media_devices_audio). The voice engine hears and
// plays through whichever is started, in any order of starting. Any thread may call; 0 is success.
//
// A path whose device is missing or gets lost stays started as a silent one, with a warning, and takes the device up
// when it is there. No call waits for a sound server or its library, which may hang. Two settings choose something else
// than the system's default devices when a path starts:
//   media.microphone   "file:PATH" plays a WAV file in a loop; "none" is silent
//   media.speaker      "file:PATH" writes a WAV file; "none" plays nothing
// A test in the same process uses qivmme::TestSound instead.

// The two device ids. They name the same devices; another id is refused.
inline constexpr std::string_view MdlAudioVoiceIo = "VoiceIO";
inline constexpr std::string_view MdlAudioRemoteIo = "RemoteIO";

/// `sampleRate` and `channels` are 0, or the layer's own 16000 and 1. The two flags ask for the system's processing, as
/// VoEHardware::EnableBuiltInAEC and SetAGC do. Starting a started path only changes the flags.
int Mdl_AudioInputStart(std::string_view deviceId, int sampleRate, int channels, bool echoCancellation,
                        bool gainControl);
int Mdl_AudioInputStop(std::string_view deviceId);
/// Whether a started path has a microphone, or what a setting has put in its place, be it "none". The system's is given
/// three seconds to open; one that is there but doesn't work counts as missing.
bool Mdl_AudioInputHasDevice();

int Mdl_AudioOutputStart(std::string_view deviceId, int sampleRate, int channels);
int Mdl_AudioOutputStop(std::string_view deviceId);

/// For a host that takes the devices away for a while, as a telephone call does on a phone. Both paths are silent
/// meanwhile, and the engine tells its VoEDeviceObserver.
void Mdl_AudioSetInterrupted(bool interrupted);
