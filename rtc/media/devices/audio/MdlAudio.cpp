#include "rtc/media/devices/audio/MdlAudio.h"

#include "rtc/media/devices/audio/SoundDevices.h"

using qivmme::audio::SoundDevices;

namespace {

constexpr int Success = 0;
constexpr int Failure = -1;

bool isDevice(std::string_view id) {
    return id == MdlAudioVoiceIo || id == MdlAudioRemoteIo;
}

bool isOurFormat(int sampleRate, int channels) {
    return (sampleRate == 0 || sampleRate == qivmme::audio::SampleRate) && (channels == 0 || channels == 1);
}

int stop(std::string_view deviceId, qivmme::audio::SoundPath& path) {
    if (!isDevice(deviceId))
        return Failure;
    path.stop();
    return Success;
}

} // namespace

int Mdl_AudioInputStart(std::string_view deviceId, int sampleRate, int channels, bool echoCancellation,
                        bool gainControl) {
    SoundDevices& devices = SoundDevices::shared();
    if (!isDevice(deviceId) || !isOurFormat(sampleRate, channels) || !devices.microphone.start())
        return Failure;
    devices.cancelsEcho = echoCancellation;
    devices.controlsGain = gainControl;
    return Success;
}

int Mdl_AudioInputStop(std::string_view deviceId) {
    return stop(deviceId, SoundDevices::shared().microphone);
}

bool Mdl_AudioInputHasDevice() {
    const auto microphone = SoundDevices::shared().microphone.device();
    return microphone && !microphone->isMissing();
}

int Mdl_AudioOutputStart(std::string_view deviceId, int sampleRate, int channels) {
    const bool started =
        isDevice(deviceId) && isOurFormat(sampleRate, channels) && SoundDevices::shared().speaker.start();
    return started ? Success : Failure;
}

int Mdl_AudioOutputStop(std::string_view deviceId) {
    return stop(deviceId, SoundDevices::shared().speaker);
}

void Mdl_AudioSetInterrupted(bool interrupted) {
    SoundDevices& devices = SoundDevices::shared();
    devices.microphone.setInterrupted(interrupted);
    devices.speaker.setInterrupted(interrupted);
    devices.interrupted = interrupted;
}
