#include "rtc/media/devices/audio/SoundSystem.h"

#include <algorithm>
#include <cubeb/cubeb.h>

namespace qivmme::audio {
namespace {

bool isMonitor(const char* deviceId) {
    return deviceId && std::string_view(deviceId).ends_with(".monitor");
}

/// The devices of one direction that are plugged in. Their handles are good for as long as it lives.
class DeviceList {
public:
    DeviceList(cubeb* context, Direction direction) : _context(context) {
        const auto type = direction == Direction::Input ? CUBEB_DEVICE_TYPE_INPUT : CUBEB_DEVICE_TYPE_OUTPUT;
        _listed = context && cubeb_enumerate_devices(context, type, &_collection) == CUBEB_OK;
    }
    ~DeviceList() {
        if (_listed)
            cubeb_device_collection_destroy(_context, &_collection);
    }
    DeviceList(const DeviceList&) = delete;
    DeviceList& operator=(const DeviceList&) = delete;

    std::vector<cubeb_device_info> usable() const {
        std::vector<cubeb_device_info> devices;
        for (const cubeb_device_info& device : std::span(_collection.device, _listed ? _collection.count : 0))
            if (device.state == CUBEB_DEVICE_STATE_ENABLED && device.device_id)
                devices.push_back(device);
        return devices;
    }

    cubeb_devid find(const std::string& id) const {
        for (const cubeb_device_info& device : usable())
            if (id == device.device_id)
                return device.devid;
        return nullptr;
    }

    /// A sound server without a microphone gives what the speaker plays as its default, and with it the sound of all
    /// the user's programs. Where there is a microphone too, the user has chosen that.
    bool hasOnlySpeakersToHear() const {
        const std::vector<cubeb_device_info> devices = usable();
        const auto isDefault = [](const cubeb_device_info& device) {
            return device.preferred != CUBEB_DEVICE_PREF_NONE;
        };
        return std::ranges::all_of(devices, isMonitor, &cubeb_device_info::device_id) &&
               std::ranges::any_of(devices, isDefault);
    }

private:
    cubeb* _context;
    cubeb_device_collection _collection{};
    bool _listed = false;
};

long onData(cubeb_stream*, void* listener, const void* input, void* output, long count) {
    const auto size = static_cast<size_t>(count);
    if (output)
        static_cast<SoundSystem::Listener*>(listener)->onSoundWanted({static_cast<int16_t*>(output), size});
    else if (input)
        static_cast<SoundSystem::Listener*>(listener)->onCaptured({static_cast<const int16_t*>(input), size});
    return count;
}

void onState(cubeb_stream*, void* listener, cubeb_state state) {
    if (state == CUBEB_STATE_ERROR)
        static_cast<SoundSystem::Listener*>(listener)->onStreamFailed();
}

void endStream(cubeb_stream* stream) {
    cubeb_stream_stop(stream);
    cubeb_stream_destroy(stream);
}

} // namespace

SoundSystem::SoundSystem() : _context(nullptr, cubeb_destroy) {
    cubeb* context = nullptr;
    if (cubeb_init(&context, "Mirovo", nullptr) == CUBEB_OK)
        _context.reset(context);
}

std::string SoundSystem::name() const {
    return _context ? cubeb_get_backend_id(_context.get()) : "";
}

std::vector<SoundDeviceName> SoundSystem::devices(Direction direction) const {
    const DeviceList list(_context.get(), direction);
    std::vector<SoundDeviceName> names;
    for (const cubeb_device_info& device : list.usable())
        names.push_back({device.friendly_name ? device.friendly_name : device.device_id, device.device_id});
    return names;
}

SoundSystem::Stream SoundSystem::start(Direction direction, const std::string& deviceId, Listener& listener,
                                       size_t moreBuffer) {
    Stream stream(nullptr, endStream);
    if (!_context)
        return stream;
    // Not asked for as a voice stream: that would have the sound server silence the user's other programs.
    cubeb_stream_params format{CUBEB_SAMPLE_S16NE, SampleRate, 1, CUBEB_LAYOUT_MONO, CUBEB_STREAM_PREF_NONE};
    const bool input = direction == Direction::Input;
    uint32_t latency = FrameSamples;
    if (!input && cubeb_get_min_latency(_context.get(), &format, &latency) != CUBEB_OK)
        latency = 4 * FrameSamples;
    latency += static_cast<uint32_t>(moreBuffer);

    const DeviceList list(deviceId.empty() && !input ? nullptr : _context.get(), direction);
    const cubeb_devid device = list.find(deviceId);
    if (input && !device && list.hasOnlySpeakersToHear())
        return stream;
    cubeb_stream* opened = nullptr;
    if (cubeb_stream_init(_context.get(), &opened, input ? "Microphone" : "Speaker", input ? device : nullptr,
                          input ? &format : nullptr, input ? nullptr : device, input ? nullptr : &format, latency,
                          onData, onState, &listener) == CUBEB_OK)
        stream.reset(opened);
    if (stream && cubeb_stream_start(stream.get()) != CUBEB_OK)
        stream.reset();
    return stream;
}

bool SoundSystem::hasLostMicrophone(const Stream& microphone) const {
    cubeb_device* device = nullptr;
    if (cubeb_stream_get_current_device(microphone.get(), &device) != CUBEB_OK)
        return false;
    const bool hearsSpeaker = isMonitor(device->input_name);
    cubeb_stream_device_destroy(microphone.get(), device);
    return hearsSpeaker && DeviceList(_context.get(), Direction::Input).hasOnlySpeakersToHear();
}

int SoundSystem::delayMs(const Stream& speaker) {
    uint32_t samples = 0;
    return cubeb_stream_get_latency(speaker.get(), &samples) == CUBEB_OK ? int(samples / SamplesPerMs) : 0;
}

} // namespace qivmme::audio

/// Without PulseAudio cubeb asks JACK before ALSA, and JACK's library never answers again once any program of the same
/// user was killed in it: that leaves a lock behind in shared memory. So JACK isn't asked. Debian's cubeb is linked to
/// JACK's library, and a program's own function takes the place of a library's.
extern "C" [[gnu::visibility("default")]] void* jack_client_open(const char*, int, int*, ...) {
    return nullptr;
}
