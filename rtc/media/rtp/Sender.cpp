#include "rtc/media/rtp/Sender.h"

#include "rtc/src/toolbox/ByteWriter.h"
#include "rtc/src/toolbox/SecureRandom.h"

namespace qivmme::rtp {
namespace {

constexpr size_t RtxHeaderLength = 2;
constexpr int64_t HistoryMs = 2000;
constexpr size_t MaxHistoryPackets = 1024;
constexpr int64_t ReportedAsSenderMs = 10'000;
/// So that a stream of next to nothing can still repeat a few packets.
constexpr uint32_t MinResendBps = 64'000;

/// Low, so that a receiver that joins late still agrees with us on SRTP's roll-over counter.
uint16_t firstSequence() {
    return rtc::secureRandom<uint16_t>() & 0x0FFF;
}

} // namespace

Sender::Sender(int clockRate) : _ssrc((rtc::secureRandom<uint32_t>() | 1) << StreamBits), _clockRate(clockRate) {}

void Sender::setHistory(bool on) {
    _keepsHistory = on;
    if (!on)
        for (auto& [number, stream] : _streams)
            stream.history.clear();
}

size_t Sender::maxOverhead() const {
    return FixedHeaderLength + _extensions.maxBlockLength() + (_rtxType ? RtxHeaderLength : 0);
}

Sender::Stream& Sender::stream(uint8_t number) {
    auto found = _streams.find(number);
    if (found == _streams.end())
        found = _streams.emplace(number, Stream{firstSequence(), firstSequence()}).first;
    return found->second;
}

OutgoingPacket Sender::send(const Payload& payload, int64_t nowMs) {
    Stream& from = stream(payload.stream);
    rtc::Bytes header;
    rtc::ByteWriter out(header);
    out.u8(0x80).u8(payload.marker ? 0x80 : 0);
    out.u16(from.nextSequence++).u32(payload.timestamp).u32(_ssrc + payload.stream);
    if (_extensions.BuildHeaderExtensionBlock(header, payload.marker, payload.elements, nowMs) != 0)
        header[0] |= 0x10;
    OutgoingPacket outgoing{RtpPacket::parse(std::move(header))->withPayload(payload.type, payload.data), payload.info};

    ++from.packets;
    from.octets += static_cast<uint32_t>(payload.data.size());
    _lastSentMs = from.lastSentMs = nowMs;
    if (!payload.data.empty()) {
        _lastTimestamp = payload.timestamp;
        _lastCaptureMs = payload.captureMs.value_or(nowMs);
    }
    _sent.add(outgoing.packet.bytes().size() - FixedHeaderLength, nowMs);
    if (_keepsHistory) {
        from.history.push_back({outgoing, nowMs});
        while (from.history.size() > MaxHistoryPackets || nowMs - from.history.front().sentMs > HistoryMs)
            from.history.pop_front();
    }
    return outgoing;
}

std::vector<OutgoingPacket> Sender::resend(const Nack& nack, int rttMs, int64_t nowMs) {
    const auto found = _streams.find(static_cast<uint8_t>(nack.ssrc - _ssrc));
    if (!owns(nack.ssrc) || found == _streams.end() || found->second.history.empty())
        return {};
    Stream& from = found->second;
    std::vector<OutgoingPacket> packets;
    for (const uint16_t sequence : nack.sequences) {
        const bool mayRepeat = _resent.bitRate(nowMs) <= std::max(_sent.bitRate(nowMs), MinResendBps);
        const auto index = static_cast<uint16_t>(sequence - from.history.front().outgoing.packet.sequence());
        if (!mayRepeat || index >= from.history.size()) {
            _repairFailed = true;
            continue;
        }
        Kept& kept = from.history[index];
        if (kept.resentMs && nowMs - *kept.resentMs < std::max(rttMs, 1))
            continue;
        kept.resentMs = nowMs;
        _repairFailed |= ++kept.repetitions == 3;
        packets.push_back(repetition(from, kept.outgoing));
        _resent.add(packets.back().packet.bytes().size() - FixedHeaderLength, nowMs);
    }
    return packets;
}

OutgoingPacket Sender::repetition(Stream& stream, const OutgoingPacket& original) const {
    if (!_rtxType)
        return original;
    rtc::Bytes payload;
    rtc::ByteWriter(payload).u16(original.packet.sequence()).bytes(original.packet.payload());
    RtpPacket packet = original.packet.withPayload(*_rtxType, payload);
    packet.setSequence(stream.nextRtxSequence++);
    packet.setSsrc(rtxCounterpart(packet.ssrc()));
    return {std::move(packet), original.info};
}

std::optional<OutgoingPacket> Sender::keepAlive(uint8_t payloadType, int64_t intervalMs, int64_t nowMs) {
    if (!_lastSentMs)
        _lastSentMs = nowMs;
    if (nowMs - *_lastSentMs < intervalMs)
        return {};
    return send({.data = {}, .type = payloadType, .timestamp = _lastTimestamp}, nowMs);
}

std::vector<SenderReport> Sender::reports(uint64_t ntpTime, int64_t nowMs) const {
    const uint32_t rtpTime = _lastTimestamp + static_cast<uint32_t>((nowMs - _lastCaptureMs) * _clockRate / 1000);
    std::vector<SenderReport> reports;
    for (const auto& [number, stream] : _streams)
        if (nowMs - stream.lastSentMs < ReportedAsSenderMs)
            reports.push_back({_ssrc + number, ntpTime, rtpTime, stream.packets, stream.octets});
    return reports;
}

} // namespace qivmme::rtp
