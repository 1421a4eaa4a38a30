#pragma once

#include "rtc/media/devices/audio/PlayoutGaps.h"
#include "rtc/media/devices/audio/SampleRing.h"
#include "rtc/media/devices/audio/SoundSystem.h"

#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>

namespace qivmme::audio {

/// One of the system's microphones or speakers. A thread of its own opens the stream, watches it, and tries again every
/// second while there is none; meanwhile this is a silent device.
class SystemDevice final : public SoundDevice, private SoundSystem::Listener {
public:
    /// An empty id is the default device. Nobody ever waits for the sound library: whoever lets go of the device leaves
    /// its closing to its thread (LibraryTurn).
    static std::shared_ptr<SoundDevice> open(Direction direction, std::string deviceId);

    SystemDevice(Direction direction, std::string deviceId) : _direction(direction), _deviceId(std::move(deviceId)) {}

    int framesDue() override;
    Frame capture() override;
    void play(const Frame& frame) override;
    int delayMs() const override { return _streamDelayMs + int(_ring.size() / SamplesPerMs); }
    bool isMissing() const override { return std::min(sinceLastCallback(), Clock::now() - _created) > LostAfter; }
    bool takeFailure() override;
    bool takeStart() override { return _startToReport.exchange(false); }

private:
    using Clock = std::chrono::steady_clock;
    /// A stream without callbacks counts as lost after this, whether it is broken or a call into the library hangs.
    static constexpr std::chrono::seconds LostAfter{3};

    void onCaptured(SampleSpan sound) override;
    void onSoundWanted(std::span<int16_t> sound) override;
    void onStreamFailed() override { _streamFailed = true; }

    /// Returns when it is time to stop, as do the next two.
    void keepOpen();
    /// Returns also when the stream has failed; true when it only needs a larger buffer.
    bool watch(const SoundSystem& system, const SoundSystem::Stream& stream);
    /// False when it is time to stop.
    bool sleep(Clock::duration span);
    Clock::duration sinceLastCallback() const { return Clock::now() - _lastCallback.load(); }

    const Direction _direction;
    const std::string _deviceId;
    const Clock::time_point _created = Clock::now();

    SampleRing _ring;
    std::atomic<Clock::time_point> _lastCallback{};
    std::atomic<bool> _streamFailed = false;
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
    /// These two belong to the engine's thread: the stream was running at this tick, and the device was missing.
    bool _running = false;
    bool _wasMissing = false;

    std::mutex _sleepMutex;
    std::condition_variable_any _wakeUp;
    std::stop_source _stop;
};

} // namespace qivmme::audio
