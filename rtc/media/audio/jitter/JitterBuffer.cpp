#include "rtc/media/audio/jitter/JitterBuffer.h"

#include <algorithm>

namespace qivmme::audio {
namespace {

/// Time stamps that are rounded, as those of another clock rate are, don't make a gap.
constexpr int64_t Tolerance = 2 * SamplesPerMs;
/// A packet that is so much quicker or slower than the one before belongs to a new time line.
constexpr int64_t TimelineBreak = 3000 * SamplesPerMs;
/// After so long the sender is gone, not late.
constexpr int64_t MaxConcealment = 600 * SamplesPerMs;
/// More than a frame, so that packets which come now just before and now just after a frame is taken change nothing.
constexpr int64_t ShrinkAbove = 15 * SamplesPerMs;
constexpr int64_t ShrinkDownTo = 5 * SamplesPerMs;
/// More jitter than this comes from a queue.
constexpr int64_t HarmlessJitter = 20 * SamplesPerMs;
constexpr int64_t MaxMargin = 40 * SamplesPerMs;
/// Nobody wants to hear so much stale speech in a hurry.
constexpr int64_t DropAbove = 600 * SamplesPerMs;
/// Speech changes its pace by a fifth at most; a pause may change as fast as it can.
constexpr int64_t AdjustmentInterval = 40 * SamplesPerMs;
constexpr int PausePeak = 300;

} // namespace

bool JitterBuffer::insert(Packet packet) {
    const int duration = packet.kind == Kind::Recovery ? packet.decoder->recoverable(packet.payload)
                                                       : packet.decoder->duration(packet.payload);
    if (duration == 0)
        return false;
    const bool original = packet.kind == Kind::Original;
    if (breaksTimeline(packet)) {
        if (!original || !packet.newest) {
            _counts.packetsDiscarded += original;
            return true;
        }
        reset();
    }
    // A copy counts too: while packets are lost, the buffer waits long enough to use their copies.
    const bool inOrder = original && packet.newest;
    _transits.add(_clock - packet.time, _clock, inOrder);
    _stalls.add(_transits.latest() - _transits.quickest(), _clock, inOrder);

    if (_nextTime && packet.time + duration / 2 < *_nextTime) {
        _counts.packetsDiscarded += original;
        return true;
    }
    const int64_t time = packet.time;
    if (const auto held = _waiting.find(time); held == _waiting.end() || packet.kind < held->second.packet.kind)
        _waiting[time] = {std::move(packet), duration};
    while (std::ssize(_waiting) > _capacity) {
        _waiting.erase(_waiting.begin());
        ++_counts.packetsDiscarded;
    }
    return true;
}

bool JitterBuffer::breaksTimeline(const Packet& packet) const {
    if (_transits.empty())
        return false;
    const bool steppedBack = packet.kind == Kind::Original && packet.newest && _nextTime &&
                             *_nextTime - packet.time > Decoder::MaxPacketSamples;
    return steppedBack || std::abs(_clock - packet.time - _transits.latest()) > TimelineBreak;
}

void JitterBuffer::reset() {
    _transits.clear();
    _stalls = {};
    _waiting.clear();
    _sound.clear();
    _nextTime.reset();
    _lastDecoder.reset();
    _shrinking = false;
}

Frame JitterBuffer::nextFrame() {
    if (_nextTime && _concealedInARow == 0)
        adjustDelay();
    while (_sound.size() < FrameSamples) {
        if (nextPacketFollows() || nextPacketIsDue())
            decodeNextPacket();
        else
            conceal();
    }
    _clock += FrameSamples;
    return takeFrame(_sound);
}

int64_t JitterBuffer::offset() const {
    // The sound after a gap will be played at the target.
    return _concealedInARow > 0 ? targetOffset() : _clock + std::ssize(_sound) - *_nextTime;
}

int64_t JitterBuffer::targetOffset() const {
    const int64_t quickest = _transits.quickest();
    const int64_t slowest = _transits.slowest() - quickest;
    int64_t jitter = std::max(_transits.slowestWaitedFor() - quickest, _stalls.worthWaitingFor());
    if (_transits.allInOrder() && !_stalls.explains(slowest)) {
        // One late packet was only held up, but several have queued. A queue may well grow further, and the speech
        // should be stretched before it does.
        const bool haveQueued = _transits.secondSlowest() - quickest > HarmlessJitter;
        jitter = haveQueued ? slowest + std::clamp<int64_t>((slowest - HarmlessJitter) / 2, 0, MaxMargin)
                            : std::max(jitter, std::min(slowest, HarmlessJitter));
    }
    return quickest + std::max(std::min<int64_t>(jitter, MaxDelayMs * SamplesPerMs), _minimumDelay);
}

bool JitterBuffer::nextPacketFollows() const {
    return _nextTime && !_waiting.empty() && _waiting.begin()->first <= *_nextTime + Tolerance;
}

bool JitterBuffer::nextPacketIsDue() const {
    // A gap is concealed for at least a frame, from which the decoder blends into the sound after it.
    const bool mayJump = !_nextTime || _concealedInARow > 0;
    return mayJump && !_waiting.empty() && _clock + std::ssize(_sound) - _waiting.begin()->first >= targetOffset();
}

void JitterBuffer::decodeNextPacket() {
    const auto [packet, duration] = std::move(_waiting.extract(_waiting.begin()).mapped());
    if (packet.kind != Kind::Original && _nextTime && packet.time + duration / 2 < *_nextTime)
        return;
    if (packet.kind == Kind::Recovery)
        packet.decoder->recover(packet.payload, _sound);
    else
        packet.decoder->decode(packet.payload, _sound);
    ++(packet.kind == Kind::Original ? _counts.packetsPlayed : _counts.packetsRecovered);
    _nextTime = packet.time + duration;
    _lastDecoder = packet.decoder;
    _concealedInARow = 0;
}

void JitterBuffer::conceal() {
    const size_t before = _sound.size();
    const bool inPause = _lastDecoder && _lastDecoder->inPause();
    const bool missing = _lastDecoder && !inPause && _concealedInARow < MaxConcealment;
    if (missing || inPause)
        _lastDecoder->conceal(_sound);
    else
        grow(_sound, FrameSamples);
    const size_t added = _sound.size() - before;
    _concealedInARow += static_cast<int64_t>(added);
    if (missing)
        _counts.concealedMs += added / SamplesPerMs;
}

void JitterBuffer::adjustDelay() {
    dropBacklog();
    const int64_t excess = offset() - targetOffset();
    _shrinking = excess > (_shrinking ? ShrinkDownTo : ShrinkAbove);
    if (!_shrinking && excess >= 0)
        return;
    while (_sound.size() < TimeStretcher::NeededSamples && nextPacketFollows())
        decodeNextPacket();
    if (_clock - _lastAdjustment < AdjustmentInterval && peakOf(_sound) > PausePeak)
        return;
    if (_sound.size() < TimeStretcher::NeededSamples) {
        // A buffer too short to be stretched grows by what the decoder makes up.
        if (excess <= -FrameSamples)
            conceal();
        return;
    }

    Samples adjusted = _shrinking ? _stretcher.shortened(_sound) : _stretcher.lengthened(_sound);
    const int64_t change = std::abs(std::ssize(adjusted) - std::ssize(_sound));
    if (_shrinking && change > excess)
        return;
    (_shrinking ? _compressed : _stretched) += change;
    _sound = std::move(adjusted);
    _lastAdjustment = _clock;
}

void JitterBuffer::dropBacklog() {
    if (offset() - targetOffset() <= DropAbove)
        return;
    while (_waiting.size() > 1 && _clock - _waiting.begin()->first > targetOffset()) {
        _waiting.erase(_waiting.begin());
        ++_counts.packetsDiscarded;
    }
}

std::optional<int64_t> JitterBuffer::position() const {
    if (!_nextTime)
        return {};
    return _clock - offset();
}

int JitterBuffer::delayMs() const {
    return _nextTime ? static_cast<int>(std::max<int64_t>(offset() - _transits.quickest(), 0) / SamplesPerMs) : 0;
}

JitterStatistics JitterBuffer::statistics() const {
    int64_t buffered = std::ssize(_sound);
    for (const auto& [time, waiting] : _waiting)
        buffered += waiting.duration;
    JitterStatistics statistics = _counts;
    statistics.bufferedMs = static_cast<int>(buffered / SamplesPerMs);
    statistics.targetMs = _transits.empty() ? 0 : int((targetOffset() - _transits.quickest()) / SamplesPerMs);
    statistics.stretchedMs = static_cast<uint64_t>(_stretched / SamplesPerMs);
    statistics.compressedMs = static_cast<uint64_t>(_compressed / SamplesPerMs);
    return statistics;
}

} // namespace qivmme::audio
