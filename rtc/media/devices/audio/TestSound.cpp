#include "rtc/media/devices/audio/TestSound.h"

#include "rtc/media/devices/audio/SoundDevices.h"

namespace qivmme {

/// The engine may hold it for a tick longer than the TestSound lives.
class TestSound::Device final : public audio::SoundDevice {
public:
    Device(Microphone microphone, Speaker speaker) : _microphone(std::move(microphone)), _speaker(std::move(speaker)) {}

    audio::Frame capture() override {
        const std::lock_guard lock(_mutex);
        audio::Frame frame{};
        if (_microphone)
            _microphone(frame);
        return frame;
    }

    void play(const audio::Frame& frame) override {
        const std::lock_guard lock(_mutex);
        if (_speaker)
            _speaker(frame);
    }

    void end() {
        const std::lock_guard lock(_mutex);
        _microphone = nullptr;
        _speaker = nullptr;
    }

private:
    std::mutex _mutex;
    Microphone _microphone;
    Speaker _speaker;
};

TestSound::TestSound(Microphone microphone, Speaker speaker)
    : _device(std::make_shared<Device>(std::move(microphone), std::move(speaker))) {
    audio::SoundDevices::shared().microphone.setTestDevice(_device);
    audio::SoundDevices::shared().speaker.setTestDevice(_device);
}

TestSound::~TestSound() {
    audio::SoundDevices::shared().microphone.setTestDevice(nullptr);
    audio::SoundDevices::shared().speaker.setTestDevice(nullptr);
    _device->end();
}

} // namespace qivmme
