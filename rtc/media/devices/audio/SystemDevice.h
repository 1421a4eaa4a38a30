#pragma once

#include "rtc/media/devices/audio/PlayoutGaps.h"
#include "rtc/media/devices/audio/SampleRing.h"
#include "rtc/media/devices/audio/SoundSystem.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

namespace qivmme::audio {

/// One of the system's microphones or speakers. A thread of its own opens the stream, watches it, and tries again every
/// second while there is none; meanwhile this is a silent device.
class SystemDevice final : public SoundDevice, private SoundSystem::Listener {
public:
    /// An empty id is the default device.
    SystemDevice(Direction direction, std::string deviceId);

    int framesDue() override;
    Frame capture() override;
    void play(const Frame& frame) override;
    int delayMs() const override { return _streamDelayMs + int(_ring.size() / SamplesPerMs); }
    bool takeFailure() override { return _failureToReport.exchange(false); }
    bool takeStart() override { return _startToReport.exchange(false); }

private:
    using Clock = std::chrono::steady_clock;

    void onCaptured(SampleSpan sound) override;
    void onSoundWanted(std::span<int16_t> sound) override;
    void onStreamFailed() override { _streamFailed = true; }

    void keepOpen(const std::stop_token& stop);
    /// Returns when the stream has failed, or it is time to stop; true when it only needs a larger buffer.
    bool watch(const SoundSystem& system, const SoundSystem::Stream& stream, const std::stop_token& stop);
    /// False when it is time to stop.
    bool sleep(Clock::duration span, const std::stop_token& stop);
    Clock::duration sinceLastCallback() const { return Clock::now() - _lastCallback.load(); }

    const Direction _direction;
    const std::string _deviceId;

    SampleRing _ring;
    std::atomic<Clock::time_point> _lastCallback{};
    std::atomic<bool> _streamFailed = false;
    std::atomic<bool> _failureToReport = false;
    std::atomic<bool> _startToReport = false;
    std::atomic<int> _streamDelayMs = 0;
    /// How full the speaker's ring is kept: its largest request of late, and a margin for a tick that comes late.
    std::atomic<size_t> _requestSize = FrameSamples;
    std::atomic<size_t> _margin = FrameSamples * 3 / 2;
    /// The silence that the speaker had to play. As much sound is left out later, which keeps the echo's delay.
    std::atomic<size_t> _owed = 0;
    /// How much larger the speaker's buffer should have been, if its gaps are too many to be chance.
    std::atomic<size_t> _missingBuffer = 0;
    /// Belongs to the keeper: what has been learnt from that.
    size_t _moreBuffer = 0;
    /// These three belong to the sound card's thread.
    PlayoutGaps _gaps;
    Clock::time_point _lastGap{};
    size_t _playedSinceUnderrun = 0;
    /// Belongs to the engine's thread: the stream was running at this tick.
    bool _running = false;

    std::mutex _sleepMutex;
    std::condition_variable_any _wakeUp;
    std::jthread _keeper;
};

} // namespace qivmme::audio
