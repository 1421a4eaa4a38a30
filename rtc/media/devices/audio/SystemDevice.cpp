#include "rtc/media/devices/audio/SystemDevice.h"

#include "rtc/media/api/Trace.h"
#include "rtc/media/devices/audio/LibraryTurn.h"

#include <thread>
#include <utility>

namespace qivmme::audio {
namespace {

using namespace std::chrono_literals;

/// A stream without callbacks is replaced by silence, so that the engine goes on.
constexpr auto StalledAfter = 250ms;
constexpr auto WatchInterval = 200ms;
constexpr auto RetryInterval = 1s;

constexpr size_t MaxBacklog = 300 * SamplesPerMs;
constexpr size_t MaxRequest = 150 * SamplesPerMs;
constexpr size_t MaxMargin = 80 * SamplesPerMs;
constexpr size_t MaxMoreBuffer = 50 * SamplesPerMs;
/// A single gap in such a time is borne: a larger buffer delays all speech.
constexpr auto BearableGapInterval = 10s;
constexpr size_t MaxOwed = 250 * SamplesPerMs;

const char* nameOf(Direction direction) {
    return direction == Direction::Input ? "microphone" : "speaker";
}

} // namespace

std::shared_ptr<SoundDevice> SystemDevice::open(Direction direction, std::string deviceId) {
    const auto device = std::make_shared<SystemDevice>(direction, std::move(deviceId));
    std::thread([device] { device->keepOpen(); }).detach();
    return {device.get(), [device](SoundDevice*) { device->_stop.request_stop(); }};
}

bool SystemDevice::takeFailure() {
    const bool wasMissing = std::exchange(_wasMissing, isMissing());
    if (!_wasMissing || wasMissing)
        return false;
    Trace::add(TraceWarning, TraceModule::AudioDevice, -1, "no %s: silent until there is one", nameOf(_direction));
    return true;
}

int SystemDevice::framesDue() {
    _running = sinceLastCallback() < StalledAfter;
    if (!_running)
        return 1;
    const size_t held = _ring.size();
    if (_direction == Direction::Input) {
        // Nobody has been listening.
        if (held > MaxBacklog)
            _ring.skip(held - FrameSamples);
        return int(_ring.size() / FrameSamples);
    }
    const size_t wanted = _requestSize + _margin + _owed;
    return held >= wanted ? 0 : int((wanted - held + FrameSamples - 1) / FrameSamples);
}

Frame SystemDevice::capture() {
    Frame frame{};
    if (_running)
        _ring.read(frame);
    return frame;
}

void SystemDevice::play(const Frame& frame) {
    if (_running)
        _ring.write(frame);
}

void SystemDevice::onCaptured(SampleSpan sound) {
    _lastCallback = Clock::now();
    _ring.write(sound);
}

void SystemDevice::onSoundWanted(std::span<int16_t> sound) {
    const Clock::time_point now = Clock::now();
    _lastCallback = now;
    if (const size_t gap = _gaps.onRequest(sound.size(), now)) {
        _owed += gap;
        if (now - std::exchange(_lastGap, now) < BearableGapInterval)
            _missingBuffer = gap;
    }
    _requestSize = std::clamp(sound.size(), std::max<size_t>(_requestSize - 1, FrameSamples), MaxRequest);

    const size_t owed = _owed - _ring.skip(_owed);
    const size_t given = _ring.read(sound);
    std::ranges::fill(sound.subspan(given), 0);
    _owed = std::min(owed + sound.size() - given, MaxOwed);
    _playedSinceUnderrun += given;
    // Running dry in the midst of playing shows that the margin is too small for this machine.
    if (given < sound.size() && std::exchange(_playedSinceUnderrun, 0) > SampleRate / 2)
        _margin = std::min(_margin + FrameSamples, MaxMargin);
}

void SystemDevice::keepOpen() {
    const LibraryTurn turn(_direction, _stop.get_token());
    bool hadSoundServer = false;
    while (!_stop.stop_requested()) {
        SoundSystem system;
        // Going round a sound server that is restarting would take the sound card away from it.
        const bool isSoundServer = system.name() == "pulse";
        hadSoundServer |= isSoundServer;
        _streamFailed = false;
        for (bool open = isSoundServer == hadSoundServer; open;) {
            const size_t moreBuffer = std::min(_moreBuffer + _missingBuffer.exchange(0), MaxMoreBuffer);
            _gaps.expectMore(moreBuffer - std::exchange(_moreBuffer, moreBuffer));
            // Before the first sound comes through it.
            _startToReport = true;
            const SoundSystem::Stream stream = system.start(_direction, _deviceId, *this, moreBuffer);
            if (!stream)
                break;
            Trace::add(TraceStateInfo, TraceModule::AudioDevice, -1, "%s opened (%s)", nameOf(_direction),
                       system.name().c_str());
            open = watch(system, stream);
        }
        sleep(RetryInterval);
    }
}

bool SystemDevice::watch(const SoundSystem& system, const SoundSystem::Stream& stream) {
    const Clock::time_point opened = Clock::now();
    while (sleep(WatchInterval) && !_streamFailed) {
        if (std::min(sinceLastCallback(), Clock::now() - opened) > LostAfter)
            return false;
        if (_direction == Direction::Output)
            _streamDelayMs = SoundSystem::delayMs(stream);
        else if (system.hasLostMicrophone(stream))
            return false;
        if (_missingBuffer > 0 && _moreBuffer < MaxMoreBuffer)
            return true;
    }
    return false;
}

bool SystemDevice::sleep(Clock::duration span) {
    std::unique_lock lock(_sleepMutex);
    _wakeUp.wait_for(lock, _stop.get_token(), span, [] { return false; });
    return !_stop.stop_requested();
}

} // namespace qivmme::audio
