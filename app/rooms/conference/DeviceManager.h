#pragma once

#include "app/base/MainQueue.h"

#include <QString>

namespace mirovo {

/// Turns microphone, playback and camera on and off. Each call gives true when the device layer did it; the flags tell
/// what was last asked for, whatever came of it.
class DeviceManager {
public:
    static DeviceManager& sharedInstance();

    bool openAudioInput();
    bool closeAudioInput();
    bool openAudioOutput();
    bool closeAudioOutput();
    /// A camera that isn't there, or that another program uses, is opened as soon as it can be, until it is closed.
    bool openVideoCapture(bool front);
    bool closeVideoCapture(bool front);
    /// When it fails, the camera that was open is closed all the same.
    bool switchVideoCaptureTo(bool front);
    bool switchSpeakerTo(bool on);

    /// The microphone was asked for, but the others hear nothing from it. A setting that chooses "none" is a choice.
    bool isMicrophoneMissing() const;
    /// The camera in use is open. One that is pulled out meanwhile is taken up again without a word.
    bool isCameraOpen() const;

    bool isOpeningAudioInput() const { return _openingAudioInput; }
    bool isOpeningAudioOutput() const { return _openingAudioOutput; }
    bool isOpeningVideoCapture() const { return _openingVideoCapture; }
    bool isUsedSpeaker() const { return _usedSpeaker; }
    bool isUsedFrontCamera() const { return _usedFrontCamera; }
    /// The id of the camera in use, which is also the render id of its preview.
    QString usedVideoCapture() const;

private:
    DeviceManager() = default;

    bool _openingAudioInput = false;
    bool _openingAudioOutput = false;
    bool _openingVideoCapture = false;
    bool _usedSpeaker = false;
    bool _usedFrontCamera = true;
    Disposable _nextAttempt;
};

} // namespace mirovo
