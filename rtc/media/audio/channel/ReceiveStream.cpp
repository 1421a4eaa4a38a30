#include "rtc/media/audio/channel/ReceiveStream.h"

#include "rtc/media/audio/codecs/Dtmf.h"

#include <algorithm>
#include <utility>

namespace qivmme::audio {
namespace {

using enum KnownCodec::Content;

/// A packet that is further behind than this belongs to a sender who has started again.
constexpr int MaxMisorder = 100;

rtc::Bytes copyOf(rtc::ByteSpan payload) {
    return {payload.begin(), payload.end()};
}

} // namespace

void ReceiveStream::setPlaying(bool playing) {
    if (std::exchange(_playing, playing) != playing)
        restart();
}

void ReceiveStream::restart() {
    _buffer.reset();
    _newestSequence.reset();
    _timestamps = {};
    _eventEnd.reset();
}

bool ReceiveStream::add(const rtp::RtpPacket& packet) {
    // Such a packet only keeps the path open.
    if (packet.payload().empty())
        return true;
    std::vector<rtp::RedBlock> blocks = {{packet.payloadType(), 0, packet.payload()}};
    const PayloadTypes::Entry* type = _types.find(packet.payloadType());
    if (type && type->known->content == Redundancy) {
        blocks = rtp::parseRed(packet.payload()).value_or(std::vector<rtp::RedBlock>());
        type = blocks.empty() ? nullptr : _types.find(blocks.back().payloadType);
    }
    if (!type || !type->decoder)
        return false;
    const rtc::ByteSpan payload = blocks.back().data;
    const bool isEvent = type->known->content == Keys;
    if (isEvent ? !TelephoneEvent::parse(payload) : type->decoder->duration(payload) == 0)
        return false;

    if (!isEvent && type->known->content != Noise) {
        _codec = type->codec;
        if (std::exchange(_clockRate, rtpClockRate(type->codec)) != rtpClockRate(type->codec))
            restart();
    }
    if (std::exchange(_ssrc, packet.ssrc()) != packet.ssrc())
        restart();
    if (_playing && isEvent)
        insertTelephoneEvent(*type, payload, track(packet));
    else if (_playing)
        insertSound(*type, blocks, track(packet));
    return true;
}

ReceiveStream::Arrival ReceiveStream::track(const rtp::RtpPacket& packet) {
    const int step = _newestSequence ? rtc::wrappingDistance(packet.sequence(), *_newestSequence) : 1;
    const bool newest = step > 0 || step < -MaxMisorder;
    if (newest)
        _newestSequence = packet.sequence();
    return {_timestamps.unwrap(packet.timestamp()), newest, std::max(step - 1, 0)};
}

void ReceiveStream::insertSound(const PayloadTypes::Entry& type, std::span<const rtp::RedBlock> blocks,
                                const Arrival& arrival) {
    using Kind = JitterBuffer::Kind;
    const int64_t time = inSamples(arrival.timestamp);
    const rtc::ByteSpan payload = blocks.back().data;
    _buffer.insert({time, type.decoder, copyOf(payload), Kind::Original, arrival.newest});
    if (arrival.missing == 0)
        return;

    const std::span<const rtp::RedBlock> copies = blocks.first(blocks.size() - 1);
    for (const rtp::RedBlock& copy : copies.last(std::min<size_t>(copies.size(), arrival.missing)))
        if (copy.payloadType == blocks.back().payloadType)
            _buffer.insert({inSamples(arrival.timestamp - copy.timestampOffset), type.decoder, copyOf(copy.data),
                            Kind::Redundant});
    if (const int samples = type.decoder->recoverable(payload); samples > 0)
        _buffer.insert({time - samples, type.decoder, copyOf(payload), Kind::Recovery});
}

// Each packet of an event tells its whole length so far, and is played for what it adds.
void ReceiveStream::insertTelephoneEvent(const PayloadTypes::Entry& type, rtc::ByteSpan payload,
                                         const Arrival& arrival) {
    TelephoneEvent event = *TelephoneEvent::parse(payload);
    const int64_t start = inSamples(arrival.timestamp);
    const int64_t end = inSamples(arrival.timestamp + event.duration);
    const int64_t from = std::max({start, _eventEnd.value_or(start), end - Decoder::MaxPacketSamples});
    if (from >= end)
        return;
    _eventEnd = end;
    event.duration = static_cast<uint16_t>(end - from);
    _buffer.insert({from, type.decoder, event.write(), JitterBuffer::Kind::Original, arrival.newest});
}

Frame ReceiveStream::nextFrame() {
    Frame frame = _buffer.nextFrame();
    _enhancer.process(frame, _enhancement);
    return frame;
}

std::optional<uint32_t> ReceiveStream::playingTimestamp() const {
    const std::optional<int64_t> position = _buffer.position();
    if (!position)
        return {};
    return static_cast<uint32_t>(*position * _clockRate / SampleRate);
}

} // namespace qivmme::audio
