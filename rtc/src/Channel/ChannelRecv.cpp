#include "rtc/src/Channel/ChannelRecv.h"

namespace Common::channel {
namespace {

/// For this long a MSG_TYPE_DATA with the number we synchronised at is a duplicate, not a new start.
constexpr Ticks SameIncarnationTime = 60000;
constexpr Ticks ReleaseAllAfter = 30000;

/// The number of the MSG_TYPE_DATA that this packet is or repeats.
std::optional<Seqno> incarnationStart(const ChannelPacket& packet) {
    Seqno seqno = packet.seqno;
    MsgType type = packet.type;
    for (Bytes body = packet.body.bytes(); type == MSG_TYPE_RESEND; body = body.subspan(WordSize)) {
        const auto reference = Reference::read(body);
        if (!reference)
            break;
        seqno -= reference->distance;
        type = reference->type;
    }
    return type == MSG_TYPE_DATA ? std::optional(seqno) : std::nullopt;
}

} // namespace

void ChannelRecv::process(ChannelPacket packet) {
    release();
    if (const auto first = incarnationStart(packet))
        synchronise(*first);
    if (!_peer || !_peer->window.spans(packet.seqno)) {
        _context.listener->onDatagram(makeResetDatagram(_context.mode, packet.seqno));
        // Nothing but acknowledgements leaves a sender before its peer has confirmed the first packet.
        if (!_peer && packet.type != MSG_TYPE_ACK)
            _context.listener->onStray();
        return;
    }
    // The last delivered packet is acknowledged again however old it is: its sender may still be waiting.
    if (_peer->window.isReleased(packet.seqno) && packet.seqno != _peer->window.delivered())
        return;

    _peer->acks.onArrival(packet, _context.now);
    if (!_peer->window.insert(std::move(packet), _peer->acks.highest()) || !deliverInOrder())
        clear();
}

void ChannelRecv::synchronise(Seqno first) {
    if (!_peer || _peer->first != first || _context.now - _peer->since >= SameIncarnationTime)
        _peer.emplace(first, _context.now);
}

void ChannelRecv::release() {
    if (_peer)
        _peer->window.release(_context.now - _peer->acks.highestArrival() < ReleaseAllAfter ? KeptBehind : 0);
}

bool ChannelRecv::deliverInOrder() {
    _inOrder.clear();
    const bool chainHolds = _peer->window.takeInOrder(_peer->acks.highest(), _inOrder);
    for (const ChannelPacket* packet : _inOrder)
        if (!deliver(*packet))
            return false;
    return chainHolds;
}

bool ChannelRecv::deliver(const ChannelPacket& packet) {
    if (packet.type == MSG_TYPE_DATA)
        _context.listener->onPeerRestarted();
    Stream segments = packet.body;
    if (packet.gap == LongGap)
        segments.cutHead(WordSize);

    Stream message;
    ChannelDefrag::Result result;
    while ((result = _peer->defrag.get(segments, message)) == ChannelDefrag::Result::Message)
        _context.listener->onMessage(message);
    return result != ChannelDefrag::Result::Malformed;
}

AckFields ChannelRecv::writeAck(Seqno carrier, int longestMask) {
    return _peer ? _peer->acks.write(carrier, _peer->window.delivered(), longestMask) : AckFields{};
}

void ChannelRecv::onCarrierAcked(Seqno carrier) {
    if (_peer)
        _peer->acks.onCarrierAcked(carrier);
}

void ChannelRecv::forgetCarriers() {
    if (_peer)
        _peer->acks.forgetCarriers();
}

} // namespace Common::channel
