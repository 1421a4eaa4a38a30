#include "rtc/src/Channel/Channel.h"

#include "Common/Time.h"

#include <algorithm>

namespace Common::channel {
namespace {

/// Far enough that no packet of the old incarnation fits the new one's window.
constexpr int IncarnationDistance = 0x4000;
/// Arrivals pile up only while a run is held up in the listener.
constexpr size_t MaxWaitingArrivals = 4096;
/// How often one run makes up for others before it hands its thread back.
constexpr int MaxRunsMadeUp = 16;
constexpr int MaxAggregationDelay = 1000;

} // namespace

Channel::Channel(Mode mode, ChannelListener& listener, Seqno first)
    : _context{mode, &listener, getCurTicks()}, _recv(_context), _send(std::in_place, _context, _recv, first),
      _rate(_context) {}

void Channel::setOptions(bool sendsParity, int aggregationDelayMs) {
    if (_closed)
        return;
    _context.aggregationDelay = static_cast<Ticks>(std::clamp(aggregationDelayMs, 0, MaxAggregationDelay));
    _send->setOptions(sendsParity, _context.aggregationDelay);
}

void Channel::input(const Stream& datagram) {
    if (_closed || _arrivals.size() >= MaxWaitingArrivals)
        return;
    if (auto parsed = Datagram::parse(_context.mode, datagram)) {
        _arrivals.push_back({std::move(*parsed), getCurTicks()});
        run();
    }
}

void Channel::run() {
    _runAgain = !_closed;
    if (_running)
        return;
    _running = true;
    for (int madeUp = 0; _runAgain && madeUp <= MaxRunsMadeUp; ++madeUp) {
        do
            _runAgain = false;
        while (pass() && !_closed);
    }
    _running = false;
    if (_closed)
        discard();
}

// True when another pass is due at once.
bool Channel::pass() {
    _context.now = getCurTicks();
    const bool wasSynchronised = _send->window().isPeerSynchronised();
    if (wasSynchronised && !_rate.tick(_send->path()))
        restartSend();

    while (!_arrivals.empty() && !_closed) {
        Arrival arrival = std::move(_arrivals.front());
        _arrivals.pop_front();
        receive(arrival);
        _context.now = getCurTicks();
    }
    _recv.release();
    if (_recv.isAckDue())
        _send->sendAck();

    const ChannelSend::Pump result = _send->pump();
    if (result == ChannelSend::Pump::Restart)
        restartSend();
    const bool rateControlMayStart = !wasSynchronised && _send->window().isPeerSynchronised();
    return result != ChannelSend::Pump::Done || rateControlMayStart;
}

void Channel::receive(Arrival& arrival) {
    if (arrival.datagram.isReset()) {
        if (_send->obeysReset())
            restartSend();
        return;
    }
    // All that a late packet of an earlier channel at our address may call forth is an acknowledgement.
    if (!_hasRestarted && !_send->hasSentData() && !arrival.datagram.ack.isBlank())
        _context.listener->onStray();
    if (!_send->onAck(arrival.datagram.ack, arrival.time))
        restartSend();
    _recv.process(std::move(arrival.datagram.packet));
}

void Channel::restartSend() {
    _hasRestarted = true;
    const Seqno first = _send->window().next() + IncarnationDistance;
    _send.emplace(_context, _recv, first);
    _recv.forgetCarriers();
    _rate.reset();
    _context.listener->onSendReset();
}

void Channel::close() {
    static ChannelListener deaf;
    _context.listener = &deaf;
    _closed = true;
    _runAgain = false;
    // A run that is waiting in the listener still has packets in hand.
    if (!_running)
        discard();
}

void Channel::discard() {
    _send.reset();
    _recv.clear();
    _arrivals.clear();
}

Channel::Rates Channel::rates() const {
    const PathState& path = _send->path();
    return {path.traffic.allKbps(), path.traffic.dataKbps(), _rate.wantedRate(), _rate.wantedDataRate(),
            path.loss.figures().newest};
}

} // namespace Common::channel
