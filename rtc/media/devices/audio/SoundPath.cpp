#include "rtc/media/devices/audio/SoundPath.h"

#include "rtc/media/api/Trace.h"
#include "rtc/media/devices/audio/FileDevices.h"
#include "rtc/media/devices/audio/SystemDevice.h"
#include "rtc/src/toolbox/Setting.h"
#include "rtc/src/toolbox/Threads.h"

#include <future>
#include <thread>

namespace qivmme::audio {
namespace {

using namespace std::chrono_literals;

/// Usually it takes some ten milliseconds. One look that hangs is waited for once, and there is no other meanwhile.
constexpr auto LongestLook = 1s;

std::vector<SoundDeviceName> systemDevices(Direction direction) {
    static std::atomic<bool> looking = false;
    if (looking.exchange(true))
        return {};
    std::promise<std::vector<SoundDeviceName>> look;
    std::future<std::vector<SoundDeviceName>> found = look.get_future();
    const bool hasBegun = rtc::unlessOutOfThreads([&] {
        std::thread([direction, look = std::move(look)]() mutable {
            std::vector<SoundDeviceName> devices = SoundSystem().devices(direction);
            looking = false;
            look.set_value(std::move(devices));
        }).detach();
        return true;
    });
    if (!hasBegun)
        looking = false;
    return hasBegun && found.wait_for(LongestLook) == std::future_status::ready ? found.get()
                                                                                : std::vector<SoundDeviceName>();
}

} // namespace

bool SoundPath::start() {
    const std::lock_guard lock(_controlMutex);
    if (!_started) {
        _started = true;
        _started = reopen();
    }
    return _started;
}

void SoundPath::stop() {
    const std::lock_guard lock(_controlMutex);
    _started = false;
    reopen();
}

void SoundPath::setInterrupted(bool interrupted) {
    const std::lock_guard lock(_controlMutex);
    if (_interrupted != interrupted) {
        _interrupted = interrupted;
        reopen();
    }
}

void SoundPath::setTestDevice(std::shared_ptr<SoundDevice> device) {
    const std::lock_guard lock(_controlMutex);
    _testDevice = std::move(device);
    // A test that leaves its path started must not be heard on the machine's real speaker.
    _started = _started && _testDevice;
    reopen();
}

std::vector<SoundDeviceName> SoundPath::devices() const {
    std::vector<SoundDeviceName> devices;
    if (setting().empty())
        devices = systemDevices(_direction);
    devices.insert(devices.begin(), defaultDevice());
    return devices;
}

SoundDeviceName SoundPath::chosenDevice() const {
    const std::lock_guard lock(_controlMutex);
    return _chosen.value_or(defaultDevice());
}

bool SoundPath::choose(int index) {
    const std::vector<SoundDeviceName> all = devices();
    if (index < 0 || index >= std::ssize(all))
        return false;
    const std::lock_guard lock(_controlMutex);
    _chosen = index == 0 ? std::nullopt : std::optional(all[index]);
    return reopen();
}

std::shared_ptr<SoundDevice> SoundPath::device() const {
    const std::lock_guard lock(_deviceMutex);
    return _device;
}

std::string SoundPath::setting() const {
    return rtc::setting(_direction == Direction::Input ? "media.microphone" : "media.speaker");
}

SoundDeviceName SoundPath::defaultDevice() const {
    const std::string standIn = setting();
    return {standIn.empty() ? "Default" : standIn, "default"};
}

std::shared_ptr<SoundDevice> SoundPath::open() const {
    constexpr std::string_view FilePrefix = "file:";
    const std::string standIn = setting();
    if (_testDevice)
        return _testDevice;
    if (standIn.empty())
        return rtc::unlessOutOfThreads(
            [&] { return SystemDevice::open(_direction, _chosen ? _chosen->uniqueId : ""); });
    if (standIn == "none")
        return std::make_shared<SoundDevice>();

    std::shared_ptr<SoundDevice> device;
    if (standIn.starts_with(FilePrefix)) {
        const std::string path = standIn.substr(FilePrefix.size());
        device = _direction == Direction::Input ? openFileMicrophone(path) : openFileSpeaker(path);
    }
    if (!device)
        Trace::add(TraceError, TraceModule::AudioDevice, -1, "can't use \"%s\" as a sound device", standIn.c_str());
    return device;
}

bool SoundPath::reopen() {
    // The device that is replaced closes when this returns, outside the lock.
    const auto replace = [this](std::shared_ptr<SoundDevice> device) {
        const std::lock_guard lock(_deviceMutex);
        _device.swap(device);
        return device;
    };
    replace(nullptr);
    if (!_started || _interrupted)
        return true;
    replace(open());
    _opened.signal();
    return device() != nullptr;
}

} // namespace qivmme::audio
