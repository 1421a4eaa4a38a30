#include "rtc/media/video/receive/FrameBuffer.h"

#include "rtc/media/rtp/Sender.h"
#include "rtc/media/video/codecs/Codecs.h"
#include "rtc/media/video/send/EncodedFrame.h"

namespace qivmme {
namespace {

/// A packet that is older by so much belongs to a new start of its sender's clock.
constexpr int64_t MaxStepBack = 5 * VideoClockRate;

} // namespace

bool FrameBuffer::isNewStream(const VideoPacket& packet) const {
    if (packet.ssrc >> rtp::StreamBits != _sender)
        return true;
    const int64_t step = _timestamps.peek(packet.timestamp) - *_timestamps.newest();
    return step < -MaxStepBack || (packet.codec != _codec && step > 0);
}

void FrameBuffer::add(VideoPacket packet, int64_t nowMs) {
    if (isNewStream(packet)) {
        *this = {};
        _sender = packet.ssrc >> rtp::StreamBits;
        _codec = packet.codec;
        _coding = codingOf(_codec);
        _references = _coding->makeTracker();
    }
    // A packet may be repeated after its sender has changed to another codec.
    if (packet.codec != _codec)
        return;
    const Position position{_timestamps.unwrap(packet.timestamp), _coding->spatialLayer(packet.payload)};
    const int64_t captureMs = position.first / (VideoClockRate / 1000);
    if (position.first < _timestamps.newest())
        _clock.addRepair(captureMs, nowMs);
    if (position <= _lastTaken)
        return;
    Entry& entry = _entries[position];
    if (!entry.packets.add(std::move(packet)))
        return;
    ++_packetCount;
    entry.lastPacketMs = nowMs;
    if (auto frame = entry.packets.assemble(*_coding)) {
        _references->onWhole(*frame);
        entry.whole = {std::move(*frame), _clock.schedule(captureMs, nowMs)};
    }
    while (_packetCount > MaxPackets)
        dropOldest();
}

void FrameBuffer::dropOldest() {
    _packetCount -= _entries.begin()->second.packets.packetCount();
    _entries.erase(_entries.begin());
}

// A frame that the network has delayed is overdue on arrival, through no fault of the decoder.
int64_t FrameBuffer::waitedMs(const Entry& entry, int64_t nowMs) const {
    return nowMs - std::max(dueMs(entry), entry.lastPacketMs);
}

FrameBuffer::Entries::const_iterator FrameBuffer::firstDecodable() const {
    return std::ranges::find_if(_entries, [&](const auto& held) {
        return held.second.whole && _references->canDecode(held.second.whole->frame);
    });
}

FrameBuffer::Entries::const_iterator FrameBuffer::nextToDecode(int64_t nowMs) const {
    auto next = firstDecodable();
    if (next == _entries.end() || waitedMs(next->second, nowMs) <= SkipAfterMs)
        return next;
    for (auto later = std::next(next); later != _entries.end(); ++later) {
        const Entry& entry = later->second;
        if (entry.whole && dueMs(entry) <= nowMs && _references->canSkipTo(entry.whole->frame))
            next = later;
    }
    return next;
}

std::optional<int64_t> FrameBuffer::nextDueMs() const {
    const auto next = firstDecodable();
    return next == _entries.end() ? std::nullopt : std::optional(dueMs(next->second));
}

std::optional<FrameBuffer::DueFrame> FrameBuffer::take(int64_t nowMs) {
    const auto next = nextToDecode(nowMs);
    if (next == _entries.end()) {
        while (!_entries.empty() && nowMs - _entries.begin()->second.lastPacketMs > MaxAgeMs)
            dropOldest();
        return {};
    }
    if (nowMs < dueMs(next->second))
        return {};

    while (_entries.begin() != next)
        dropOldest();
    auto& [position, entry] = *_entries.begin();
    DueFrame due = std::move(*entry.whole);
    _references->onDecoded(due.frame);
    _lastTaken = position;
    dropOldest();
    return due;
}

void FrameBuffer::onDecodeError() {
    if (_references)
        _references->breakChain();
}

bool FrameBuffer::needsKeyFrame(int patienceMs, int64_t nowMs) const {
    if (const auto next = nextToDecode(nowMs); next != _entries.end())
        return waitedMs(next->second, nowMs) > KeyFrameAfterMs;
    return std::ranges::any_of(_entries, [&](const auto& held) {
        return nowMs - held.second.lastPacketMs >= patienceMs &&
               !_references->canDoWithout(held.second.packets.somePayload());
    });
}

} // namespace qivmme
