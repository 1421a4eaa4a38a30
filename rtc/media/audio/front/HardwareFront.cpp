#include "rtc/media/audio/engine/Engine.h"
#include "rtc/media/audio/front/Fronts.h"
#include "rtc/media/devices/audio/SoundDevices.h"

namespace qivmme::audio {
namespace {

using enum VoiceError;

class HardwareFront final : public VoEHardware {
public:
    explicit HardwareFront(Engine& engine) : _engine(engine) {}

    int RegisterObserver(VoEDeviceObserver& observer) override {
        _engine.deviceObserver().set(&observer);
        return 0;
    }

    int GetNumOfRecordingDevices(int& count) override { return countOf(_devices.microphone, count); }
    int GetNumOfPlayoutDevices(int& count) override { return countOf(_devices.speaker, count); }
    int GetRecordingDeviceName(int index, SoundDeviceName& device) override {
        return nameOf(_devices.microphone, index, device);
    }
    int GetPlayoutDeviceName(int index, SoundDeviceName& device) override {
        return nameOf(_devices.speaker, index, device);
    }

    int GetCurrentRecordingDevice(SoundDeviceName& device) override {
        device = _devices.microphone.chosenDevice();
        return 0;
    }
    int GetCurrentPlayoutDevice(SoundDeviceName& device) override {
        device = _devices.speaker.chosenDevice();
        return 0;
    }
    int SetRecordingDevice(int index) override {
        return _engine.answer(unless(_devices.microphone.choose(index), DeviceError));
    }
    int SetPlayoutDevice(int index) override {
        return _engine.answer(unless(_devices.speaker.choose(index), DeviceError));
    }

    int EnableBuiltInAEC(bool on) override {
        return _engine.withMixer([&](Mixer& mixer) { mixer.processor().settings().builtInEchoCanceller = on; });
    }
    int SetAGC(bool on) override {
        return _engine.withMixer([&](Mixer& mixer) { mixer.processor().settings().builtInGainControl = on; });
    }

    int SetLoudspeakerStatus(bool on) override { return _engine.answer(unless(on, NotSupported)); }
    int GetLoudspeakerStatus(bool& on) override {
        on = true;
        return 0;
    }

private:
    static int countOf(const SoundPath& path, int& count) {
        count = static_cast<int>(path.devices().size());
        return 0;
    }

    int nameOf(const SoundPath& path, int index, SoundDeviceName& device) {
        const std::vector<SoundDeviceName> devices = path.devices();
        if (index < 0 || index >= std::ssize(devices))
            return _engine.answer(InvalidArgument);
        device = devices[static_cast<size_t>(index)];
        return 0;
    }

    SoundDevices& _devices = SoundDevices::shared();

    Engine& _engine;
};

} // namespace

std::unique_ptr<VoEHardware> makeHardware(Engine& engine) {
    return std::make_unique<HardwareFront>(engine);
}

} // namespace qivmme::audio
