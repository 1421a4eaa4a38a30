#include "app/rooms/conference/DeviceManager.h"

#include "app/rooms/conference/ConferenceApi.h"
#include "app/shell/platform/MediaDevices.h"
#include "rtc/media/devices/audio/MdlAudio.h"

namespace mirovo {

namespace {

constexpr auto RetryInterval = 2s;

ConferenceApi::DeviceParameters parameters() {
    return ConferenceApi::shared().deviceParameters();
}

std::string_view audioDeviceId() {
    return parameters().osAec ? MdlAudioVoiceIo : MdlAudioRemoteIo;
}

std::string_view videoCaptureId(bool front) {
    return front ? MdlVideoFrontCamera : MdlVideoBackCamera;
}

} // namespace

DeviceManager& DeviceManager::sharedInstance() {
    static DeviceManager manager;
    return manager;
}

bool DeviceManager::openAudioInput() {
    _openingAudioInput = true;
    return Mdl_AudioInputStart(audioDeviceId(), 0, 0, parameters().osAec, parameters().osAgc) == 0;
}

bool DeviceManager::closeAudioInput() {
    _openingAudioInput = false;
    return Mdl_AudioInputStop(audioDeviceId()) == 0;
}

bool DeviceManager::isMicrophoneMissing() const {
    return _openingAudioInput && !Mdl_AudioInputHasDevice();
}

bool DeviceManager::isCameraOpen() const {
    return Mdl_VideoCaptureIsStarted(videoCaptureId(_usedFrontCamera));
}

bool DeviceManager::openAudioOutput() {
    _openingAudioOutput = true;
    return Mdl_AudioOutputStart(audioDeviceId(), 0, 0) == 0;
}

bool DeviceManager::closeAudioOutput() {
    _openingAudioOutput = false;
    return Mdl_AudioOutputStop(audioDeviceId()) == 0;
}

bool DeviceManager::openVideoCapture(bool front) {
    _openingVideoCapture = true;
    _usedFrontCamera = front;
    const MdlVideoFormat format = parameters().capture;
    const bool isOpen =
        Mdl_VideoCaptureStart(videoCaptureId(front), format.width, format.height, format.frameRate) == 0;
    _nextAttempt = isOpen ? Disposable() : MainQueue::after(RetryInterval, [=, this] { openVideoCapture(front); });
    return isOpen;
}

bool DeviceManager::closeVideoCapture(bool front) {
    _openingVideoCapture = false;
    _nextAttempt = {};
    return Mdl_VideoCaptureStop(videoCaptureId(front)) == 0;
}

bool DeviceManager::switchVideoCaptureTo(bool front) {
    if (_openingVideoCapture)
        closeVideoCapture(_usedFrontCamera);
    return openVideoCapture(front);
}

bool DeviceManager::switchSpeakerTo(bool on) {
    if (!MediaDevices::shared().overrideOutputToSpeaker(on))
        return false;
    _usedSpeaker = on;
    return true;
}

QString DeviceManager::usedVideoCapture() const {
    return QString::fromStdString(std::string(videoCaptureId(_usedFrontCamera)));
}

} // namespace mirovo
