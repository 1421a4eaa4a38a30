#include "rtc/src/Channel/ChannelSend.h"

#include <algorithm>

namespace Common::channel {
namespace {

using Traffic = PacketWriter::Traffic;

constexpr Ticks DeafToResetsTime = 6000;
constexpr Ticks SynchroniseTimeout = 60000;
constexpr Ticks ReleaseAllAfter = 15000;
constexpr int MaxRto = 6000;

constexpr int PacketsPerPass = 16;
/// As many as one mask can tell of.
constexpr int MaxUnacknowledged = 8 * MaxMaskSize;
constexpr int MaxUnconfirmedForNewData = 8192;
/// Keeps the window within the half of all numbers in which they can be compared, however fast packets are sent.
constexpr int MaxLossScanLag = 16384;
/// Each probe takes half of what is spare; without a floor they would end in a shower of empty packets.
constexpr int MinPadding = 128;

} // namespace

ChannelSend::ChannelSend(const ChannelContext& context, ChannelRecv& recv, Seqno first)
    : _context(context), _recv(recv), _path(context.now), _window(context.mode, first, _path, context.now),
      _writer(context, recv, _window, _path), _frag(context.aggregationDelay), _resendScan(first), _lossScan(first) {}

void ChannelSend::setOptions(bool sendsParity, Ticks aggregationDelay) {
    _writer.setSendsParity(sendsParity);
    _frag.setDelay(aggregationDelay);
}

bool ChannelSend::hasRunFor(Ticks time) const {
    return _writer.startTime() && _context.now - *_writer.startTime() >= time;
}

bool ChannelSend::obeysReset() const {
    return hasRunFor(DeafToResetsTime);
}

bool ChannelSend::onAck(const AckFields& ack, Ticks arrivedAt) {
    const auto result = _window.onAck(ack, _context.isRealtime() ? ack.echoTime : arrivedAt, _context.now);
    if (result != SendWindow::AckResult::Ignored) {
        _resendsUnanswered = 0;
        _recv.onCarrierAcked(ack.highest);
    }
    return result != SendWindow::AckResult::Disagreement;
}

ChannelSend::Pump ChannelSend::pump() {
    _path.pacer.tick(_context.now);
    _window.release(_lossScan, _context.now - _writer.lastSendTime() < ReleaseAllAfter ? KeptBehind : 0);
    _window.updateAckDelay(_context.now);
    if (_window.unconfirmed() >= MaxOutstanding || (!_window.isPeerSynchronised() && hasRunFor(SynchroniseTimeout)))
        return Pump::Restart;

    const int resent = resendLost();
    accountLoss();
    if (resent >= PacketsPerPass)
        return Pump::More;
    if (_reportedBytes != _window.completedBytes())
        _context.listener->onBytesCompleted(_reportedBytes = _window.completedBytes());
    if (sendNewData() >= PacketsPerPass)
        return Pump::More;
    _writer.sendIdleParity();
    return _context.isRealtime() && sendExtras() >= PacketsPerPass ? Pump::More : Pump::Done;
}

// Asked after sending, so that a full window is still probed by one packet a pass.
bool ChannelSend::endsPass(int sent) const {
    return sent >= PacketsPerPass || _window.unacknowledged() >= MaxUnacknowledged;
}

Ticks ChannelSend::lossTime() const {
    return Ticks(_path.rto.value()) * 3 / 2 + 100;
}

Ticks ChannelSend::resendTime() const {
    return std::min(lossTime(), std::max<Ticks>(2000, _path.rto.value() / 2));
}

void ChannelSend::moveResendScan(Seqno seqno) {
    _resendScan = seqno;
    _writer.skipParityBefore(seqno);
}

int ChannelSend::resendLost() {
    int sent = 0;
    while (_resendScan != _window.next()) {
        const SentPacket& packet = _window.at(_resendScan);
        if (!packet.mayNeedRepeat()) {
            moveResendScan(_resendScan + 1);
            continue;
        }
        const bool lost = _path.outage.owesRepeat() || _window.isOvertaken(packet, _context.now) ||
                          _context.now - packet.sentAt >= resendTime();
        if (!lost || !_path.pacer.maySend())
            break;
        moveResendScan(_resendScan + 1);
        if (!resend(packet, Traffic::Needed))
            continue;
        ++sent;
        _path.outage.onRepeat();
        // Realtime data that has been lost twice can't afford a third loss.
        if (_context.isRealtime() && _window.isPeerSynchronised() && packet.type == MSG_TYPE_RESEND)
            sent += resend(packet, Traffic::Needed);
        if (endsPass(sent))
            break;
    }
    if (_resendScan == _window.next())
        _path.outage.onRepeat();
    return sent;
}

// False when the data has arrived in some other packet.
bool ChannelSend::resend(const SentPacket& packet, Traffic traffic) {
    backOff();
    const SentPacket* root = packet.isData() ? &packet : _window.find(packet.root);
    if (!root || root->hasArrived())
        return false;
    _writer.sendRepeat(packet, traffic);
    return true;
}

void ChannelSend::backOff() {
    if (_resendsUnanswered == 0)
        _resendsSince = _context.now;
    if (++_resendsUnanswered > 4 && _context.now - _resendsSince >= Ticks(_path.rto.value())) {
        _resendsUnanswered = 0;
        _path.rto.backOff(MaxRto, _context.now);
    }
}

// What an outage swallows says nothing about the path's rate. Counted as loss, it would bring the rate down to its
// floor just when the backlog has to be sent.
void ChannelSend::accountLoss() {
    for (; _lossScan != _resendScan; ++_lossScan) {
        const SentPacket& packet = _window.at(_lossScan);
        const bool mayBeOutage = !_context.isRealtime() && _window.isBeyondAcknowledged(_lossScan);
        const bool waits = mayBeOutage || _context.now - packet.sentAt < lossTime();
        if (waits && dlta_ushort(_window.next(), _lossScan) <= MaxLossScanLag)
            break;
        if (_window.isPeerSynchronised() && !_path.outage.hasTouched(packet.sentAt, _context.now))
            _path.loss.add(packet.sentAt, packet.body.size(), packet.arrival != SentPacket::Arrival::Acknowledged);
    }
}

int ChannelSend::sendNewData() {
    int sent = 0;
    while (_path.pacer.maySend() && _window.unconfirmed() < MaxUnconfirmedForNewData) {
        // The peer can place nothing until it has the first packet, so that one travels alone.
        if (!_window.isPeerSynchronised() && _writer.startTime())
            break;
        if (!_window.isPeerSynchronised() && _context.isRealtime()) {
            _writer.sendControl();
            break;
        }
        const auto body = nextBody();
        if (!body)
            break;
        _writer.sendData(*body);
        if (endsPass(++sent))
            break;
    }
    return sent;
}

std::optional<ChannelFrag::Body> ChannelSend::nextBody() {
    for (;;) {
        if (auto body = _frag.get(_path.pacer.maxPayload()))
            return body;
        const Stream message = _context.listener->pullMessage();
        if (message.empty())
            return _frag.flush(_context.now);
        _frag.put(message, _context.now);
    }
}

int ChannelSend::sendExtras() {
    int sent = 0;
    while (const int spare = _path.pacer.spareBytes()) {
        if (const SentPacket* packet = findEarlyRepeat()) {
            moveResendScan(packet->seqno + 1);
            if (!resend(*packet, Traffic::Probe))
                continue;
        } else if (spare / 2 >= MinPadding) {
            _writer.sendPadding(std::min(_path.pacer.maxPayload() - 32, spare / 2));
        } else {
            break;
        }
        if (endsPass(++sent))
            break;
    }
    return sent;
}

// The oldest packet in flight, unless all of them are small and have just been repeated many times.
const SentPacket* ChannelSend::findEarlyRepeat() {
    const SentPacket* oldest = nullptr;
    for (Seqno seqno = _resendScan; seqno != _window.next(); ++seqno) {
        const SentPacket& packet = _window.at(seqno);
        if (!packet.mayNeedRepeat())
            continue;
        oldest = oldest ? oldest : &packet;
        if (packet.resendCount < 4 || packet.body.size() > 128 || _context.now - packet.sentAt >= 50)
            return oldest;
    }
    return nullptr;
}

} // namespace Common::channel
