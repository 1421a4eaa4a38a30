#include "rtc/media/devices/audio/SystemDevice.h"

#include "rtc/media/api/Trace.h"

#include <utility>

namespace qivmme::audio {
namespace {

using namespace std::chrono_literals;

/// A stream without callbacks is first replaced by silence, so that the engine goes on, and later given up.
constexpr auto StalledAfter = 250ms;
constexpr auto LostAfter = 3s;
constexpr auto WatchInterval = 200ms;
constexpr auto RetryInterval = 1s;

constexpr size_t MaxBacklog = 300 * SamplesPerMs;
constexpr size_t MaxRequest = 150 * SamplesPerMs;
constexpr size_t MaxMargin = 80 * SamplesPerMs;
constexpr size_t MaxMoreBuffer = 50 * SamplesPerMs;
/// A single gap in such a time is borne: a larger buffer delays all speech.
constexpr auto BearableGapInterval = 10s;
constexpr size_t MaxOwed = 250 * SamplesPerMs;

} // namespace

SystemDevice::SystemDevice(Direction direction, std::string deviceId)
    : _direction(direction), _deviceId(std::move(deviceId)),
      _keeper([this](const std::stop_token& stop) { keepOpen(stop); }) {}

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

void SystemDevice::keepOpen(const std::stop_token& stop) {
    const char* const what = _direction == Direction::Input ? "microphone" : "speaker";
    bool hadSoundServer = false;
    bool missing = false;
    do {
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
            Trace::add(TraceStateInfo, TraceModule::AudioDevice, -1, "%s opened (%s)", what, system.name().c_str());
            missing = false;
            open = watch(system, stream, stop);
        }
        if (!stop.stop_requested() && !std::exchange(missing, true)) {
            Trace::add(TraceWarning, TraceModule::AudioDevice, -1, "no %s: silent until there is one", what);
            _failureToReport = true;
        }
    } while (sleep(RetryInterval, stop));
}

bool SystemDevice::watch(const SoundSystem& system, const SoundSystem::Stream& stream, const std::stop_token& stop) {
    const Clock::time_point opened = Clock::now();
    while (sleep(WatchInterval, stop) && !_streamFailed) {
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

bool SystemDevice::sleep(Clock::duration span, const std::stop_token& stop) {
    std::unique_lock lock(_sleepMutex);
    _wakeUp.wait_for(lock, stop, span, [] { return false; });
    return !stop.stop_requested();
}

} // namespace qivmme::audio
