#include "rtc/src/client/qod/QodSender.h"

#include <algorithm>

namespace rtc::qod {
namespace {

constexpr Ms KeepaliveInterval = 5000;
/// Bounds what a peer can make one tick send by asking for an absurd rate: 100 ms at 30 Mbit/s, the highest estimate.
constexpr size_t MaxProbeBytes = 375'000;

/// The payload length that divides `bytes` evenly among the fewest padding packets.
uint16_t paddingLength(size_t bytes) {
    return bytes / ((bytes + MaxOwnPayload - 1) / MaxOwnPayload);
}

} // namespace

ByteSpan QodSender::media(QodHeader header, ByteSpan payload, Now now, PacketBuffer& buffer) {
    header.sendTime = now.wall;
    header.seq = ++_seq;
    const ByteSpan datagram = writeQodPacket(header, payload, buffer);
    history.Store(header.seq, datagram, now.ms);
    _sentMedia.Add(payload.size(), now.ms);
    count(payload.size(), now.ms);
    return datagram;
}

void QodSender::retransmit(std::span<const uint16_t> missing, Ms roundTrip, Ms now, Packets& out) {
    for (const uint16_t seq : missing) {
        SendHistory::Packet* packet = history.Find(seq);
        if (!packet || (packet->resendTime && now - *packet->resendTime < roundTrip + 10))
            continue;
        packet->resendTime = now;
        // Bytes are added to bit/s here, so in effect the rate alone decides.
        if (packet->datagram.size() + _sentAll.Rate(now) <= targetBps) {
            _sentMedia.Add(packet->datagram.size() - HeaderSize, now);
            append(packet->datagram, now, out);
        }
    }
}

void QodSender::probe(uint16_t selfIndex, uint8_t fractionLost, Now now, Packets& out) {
    const Ms elapsed = prober.tick(targetBps, now.ms);
    const int64_t mediaBps = _sentMedia.Rate(now.ms);
    const int64_t spareBps = targetBps - mediaBps - mediaBps * fractionLost / 255;
    size_t bytes = std::clamp<int64_t>(spareBps * elapsed / 8000, 0, MaxProbeBytes);
    if (bytes == 0)
        return;

    // Copies of recent packets are the better filler, since they also repair loss.
    std::vector<ByteSpan> fillers = history.CollectRecent(now.ms);
    Bytes padding;
    if (fillers.empty()) {
        padding = buildPadding(selfIndex, now.wall, paddingLength(bytes));
        fillers.emplace_back(padding);
    }
    for (bool sentAny = true; sentAny;) {
        sentAny = false;
        for (const ByteSpan filler : fillers) {
            if (const size_t length = filler.size() - HeaderSize; length > 0 && length <= bytes) {
                append(filler, now.ms, out);
                bytes -= length;
                sentAny = true;
            }
        }
    }
}

void QodSender::keepAlive(uint16_t selfIndex, Now now, Packets& out) {
    if (_lastKeepalive && now.ms - *_lastKeepalive < KeepaliveInterval)
        return;
    _lastKeepalive = now.ms;
    append(buildPadding(selfIndex, now.wall, 0), now.ms, out);
}

void QodSender::count(size_t payloadLength, Ms now) {
    ++_sent.packets;
    _sent.bytes += payloadLength;
    _sentAll.Add(payloadLength, now);
}

void QodSender::append(ByteSpan datagram, Ms now, Packets& out) {
    count(datagram.size() - HeaderSize, now);
    out.emplace_back(datagram.begin(), datagram.end());
}

} // namespace rtc::qod
