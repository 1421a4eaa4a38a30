#include "rtc/src/Channel/PacketWriter.h"

#include "rtc/src/Channel/ChannelFec.h"

#include <algorithm>

namespace Common::channel {
namespace {

/// After so many other packets in a row a control packet becomes a data packet; after twice as many, one is sent.
constexpr int KeepAliveGap = 256;
constexpr int MaxNestedReferences = 3;

constexpr int MinGroupSize = 4;
/// The parity of a smaller group is a luxury.
constexpr int WorthwhileGroupSize = 10;
constexpr Ticks GroupPatience = 100;
constexpr Ticks TooOldForParity = 6000;

constexpr auto Padding = [] {
    std::array<uint8_t, MaxBodySize> bytes{};
    bytes.fill(0x5A);
    return bytes;
}();

} // namespace

PacketWriter::PacketWriter(const ChannelContext& context, ChannelRecv& recv, SendWindow& window, PathState& path)
    : _context(context), _recv(recv), _window(window), _path(path), _lastSendTime(context.now),
      _previousData(window.next() - 1), _groupStart(window.next()) {}

SentPacket PacketWriter::newPacket(MsgType type) const {
    SentPacket packet;
    packet.seqno = _window.next();
    packet.type = type;
    packet.sentAt = packet.handedOverAt = _context.now;
    packet.pace = _path.pacer.pace();
    return packet;
}

void PacketWriter::sendData(const ChannelFrag::Body& body) {
    SentPacket packet = newPacket(_startTime ? MSG_TYPE_DATA_NEXT : MSG_TYPE_DATA);
    packet.gap = static_cast<uint8_t>(std::min<int>(packetsSinceData(), LongGap));
    packet.hasUserBytes = !body.head.empty();
    packet.completedBytes = body.completedBytes;
    _startTime = _startTime.value_or(_context.now);
    send(std::move(packet), Traffic::Needed, body.head, body.piece);
}

void PacketWriter::sendControl() {
    if (!_startTime || packetsSinceData() >= KeepAliveGap)
        sendData({});
    else
        send(newPacket(MSG_TYPE_ACK), Traffic::Needed, {}, {});
}

void PacketWriter::sendPadding(int size) {
    send(newPacket(MSG_TYPE_ACK), Traffic::Probe, Bytes(Padding).first(size), {});
}

void PacketWriter::sendRepeat(const SentPacket& packet, Traffic traffic) {
    SentPacket repeat = newPacket(MSG_TYPE_RESEND);
    repeat.gap = packet.gap;
    repeat.handedOverAt = packet.handedOverAt;
    repeat.resendCount = packet.resendCount + 1;
    repeat.root = packet.isData() ? packet.seqno : packet.root;

    // At the deepest nesting the new reference takes the place of the outermost one.
    const bool replaces = packet.resendCount >= MaxNestedReferences;
    repeat.repeated = replaces ? packet.repeated : packet.seqno;
    const Word reference = Reference{packet.type, dlta_ushort(repeat.seqno, repeat.repeated)}.write();
    send(std::move(repeat), traffic, reference, packet.body.slice(replaces ? WordSize : 0));
}

void PacketWriter::send(SentPacket&& packet, Traffic traffic, Bytes head, Stream rest) {
    write(std::move(packet), traffic, head, std::move(rest));
    if (openGroupSize() >= MaxGroupSize)
        sendParity(MaxGroupSize);
    if (packetsSinceData() >= 2 * KeepAliveGap)
        sendControl();
}

void PacketWriter::write(SentPacket&& packet, Traffic traffic, Bytes head, Stream rest) {
    const Word previousData = toWord(_previousData);
    const Bytes longGap = packet.isData() && packet.gap == LongGap ? Bytes(previousData) : Bytes();
    if (packet.isData())
        _previousData = packet.seqno;
    const int bodySize = static_cast<int>(longGap.size() + head.size()) + rest.size();
    const AckFields ack = _recv.writeAck(packet.seqno, maskRoom(_context.mode, bodySize));
    const Stream datagram = writeDatagram(_context.mode, packet, ack, {longGap, head}, std::move(rest));

    const SentPacket& sent = _window.add(std::move(packet));
    _lastSendTime = _context.now;
    _path.pacer.onSent(sent.body.size(), _context.now);
    _path.traffic.add(sent.body.size(), sent.isData(), traffic == Traffic::Probe, _context.now);
    _context.listener->onDatagram(datagram);
}

void PacketWriter::skipParityBefore(Seqno seqno) {
    if (isAfter(seqno, _groupStart))
        _groupStart = seqno;
}

int PacketWriter::openGroupSize() {
    if (!_sendsParity)
        return 0;
    // More than a group's worth piles up only while no parity is sent.
    skipParityBefore(_window.next() - MaxGroupSize);
    while (_groupStart != _window.next() && _context.now - _window.at(_groupStart).sentAt >= TooOldForParity)
        ++_groupStart;
    return dlta_ushort(_window.next(), _groupStart);
}

bool PacketWriter::groupHasWaited() {
    for (Seqno seqno = _groupStart; seqno != _window.next(); ++seqno)
        if (_context.now - _window.at(seqno).handedOverAt > GroupPatience)
            return true;
    return false;
}

void PacketWriter::sendIdleParity() {
    const int size = openGroupSize();
    if (size < MinGroupSize || (size < MaxGroupSizeWithoutQ && !_path.pacer.maySend()))
        return;
    if (size == MaxGroupSize || _path.pacer.hasSpare() || (size >= WorthwhileGroupSize && groupHasWaited()))
        sendParity(size);
}

void PacketWriter::sendParity(int groupSize) {
    const Seqno p = _window.next();
    const bool withQ = groupSize > MaxGroupSizeWithoutQ;
    ChannelFec fec(p - groupSize, withQ);
    for (Seqno seqno = p - groupSize; seqno != p; ++seqno) {
        SentPacket& member = _window.at(seqno);
        member.p = p;
        fec.add(member);
    }

    const auto writeParity = [&](bool isQ, Bytes parity) {
        SentPacket packet = newPacket(MSG_TYPE_FEC);
        packet.p = p;
        const uint8_t head[] = {ParityHead{isQ, groupSize}.write()};
        write(std::move(packet), groupSize < WorthwhileGroupSize ? Traffic::Probe : Traffic::Needed, head,
              Stream(parity.data(), static_cast<int>(parity.size())));
    };
    writeParity(false, fec.p());
    if (withQ)
        writeParity(true, fec.q());
    _groupStart = _window.next();
}

} // namespace Common::channel
