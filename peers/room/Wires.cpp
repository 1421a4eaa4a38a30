#include "peers/room/Wires.h"

#include "rtc/src/toolbox/Stopwatch.h"

#include <utility>

namespace peers {

const RoomFaults& Wires::faults(const std::string& member) const {
    static const RoomFaults none;
    const auto wire = _faulty.find(member);
    return wire == _faulty.end() ? none : wire->second.faults;
}

void Wires::sendText(const std::string& member, const std::string& roomId, std::string_view text) {
    if (!faults(member).silent)
        _outgoing.push_back({member, roomId, true, {text.begin(), text.end()}});
}

void Wires::sendDatagram(const std::string& member, const std::string& roomId, rtc::ByteSpan datagram) {
    RoomDelivery delivery{member, roomId, false, {datagram.begin(), datagram.end()}};
    if (const auto wire = _faulty.find(member); wire == _faulty.end())
        _outgoing.push_back(std::move(delivery));
    else if (!wire->second.faults.silent)
        carry(wire->second.down, wire->second.faults.down, std::move(delivery));
}

void Wires::receiveDatagram(const std::string& member, const std::string& to, rtc::ByteSpan datagram) {
    RoomDelivery delivery{member, to, false, {datagram.begin(), datagram.end()}};
    if (const auto wire = _faulty.find(member); wire == _faulty.end())
        _incoming.push_back(std::move(delivery));
    else if (!wire->second.faults.silent)
        carry(wire->second.up, wire->second.faults.up, std::move(delivery));
}

std::optional<double> Wires::arrivalOf(size_t bytes, Direction& direction, const RoomLinkFaults& faults) {
    const rtc::LinkConditions conditions{.loss = faults.loss,
                                         .delayMs = faults.delayMs,
                                         .rate = faults.rate,
                                         .stallMs = faults.stallMs,
                                         .stallIntervalMs = faults.stallIntervalMs};
    return direction.link.arrivalMs(bytes, double(rtc::monotonicMs()), conditions, _random);
}

void Wires::carry(Direction& direction, const RoomLinkFaults& faults, RoomDelivery datagram) {
    if (const auto arrival = arrivalOf(datagram.data.size(), direction, faults))
        direction.underWay.emplace_back(*arrival, std::move(datagram));
}

void Wires::runTransfer(Direction& direction, const RoomLinkFaults& faults) {
    if (!faults.isShared || faults.rate == 0)
        return direction.transfer.reset();
    if (!direction.transfer)
        direction.transfer.emplace();
    direction.transfer->run(double(rtc::monotonicMs()), [&]() -> std::optional<double> {
        const auto arrival = arrivalOf(TcpTransfer::SegmentBytes - rtc::BadLink::HeaderBytes, direction, faults);
        return arrival ? std::optional(*arrival + faults.delayMs) : std::nullopt;
    });
}

std::vector<RoomDelivery> Wires::takeOutgoing() {
    return takeArrived(_outgoing, &Wire::down, &RoomFaults::down);
}

std::vector<RoomDelivery> Wires::takeIncoming() {
    return takeArrived(_incoming, &Wire::up, &RoomFaults::up);
}

std::vector<RoomDelivery> Wires::takeArrived(std::vector<RoomDelivery>& arrived, Direction Wire::*direction,
                                             RoomLinkFaults RoomFaults::*faults) {
    const auto now = double(rtc::monotonicMs());
    for (auto& [member, wire] : _faulty) {
        runTransfer(wire.*direction, wire.faults.*faults);
        auto& underWay = (wire.*direction).underWay;
        for (; !underWay.empty() && underWay.front().first <= now; underWay.pop_front())
            arrived.push_back(std::move(underWay.front().second));
    }
    return std::exchange(arrived, {});
}

} // namespace peers
