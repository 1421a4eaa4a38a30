#pragma once

#include "rtc/media/api/VoiceTypes.h"
#include "rtc/media/devices/audio/SoundDevice.h"
#include "rtc/media/devices/audio/WakeUp.h"

#include <memory>
#include <mutex>

namespace qivmme::audio {

/// The microphone path or the speaker path: whether it is started, and which device is behind it. Any thread may
/// call. Only the engine's thread uses the device.
class SoundPath {
public:
    /// `opened` is signalled for each new device.
    SoundPath(Direction direction, WakeUp& opened) : _direction(direction), _opened(opened) {}

    /// False when a setting names something that can't be used.
    bool start();
    void stop();
    void setInterrupted(bool interrupted);
    /// Takes the place of any other device, until it is replaced by null.
    void setTestDevice(std::shared_ptr<SoundDevice> device);

    /// The first is the default device, and the only one while the sound system doesn't answer.
    std::vector<SoundDeviceName> devices() const;
    SoundDeviceName chosenDevice() const;
    /// A started path moves to the device at once. False for an index that is not in `devices`.
    bool choose(int index);

    /// Null while the path is stopped or interrupted, or has failed to start.
    std::shared_ptr<SoundDevice> device() const;

private:
    std::string setting() const;
    SoundDeviceName defaultDevice() const;
    std::shared_ptr<SoundDevice> open() const;
    bool reopen();

    const Direction _direction;
    WakeUp& _opened;

    /// Held while a device is opened or closed, which takes time where it is a file; the engine waits only for the
    /// second.
    mutable std::mutex _controlMutex;
    bool _started = false;
    bool _interrupted = false;
    std::optional<SoundDeviceName> _chosen;
    std::shared_ptr<SoundDevice> _testDevice;

    mutable std::mutex _deviceMutex;
    std::shared_ptr<SoundDevice> _device;
};

} // namespace qivmme::audio
