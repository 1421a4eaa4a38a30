#pragma once

#include "peers/room/RoomTypes.h"
#include "peers/room/TcpTransfer.h"
#include "rtc/src/toolbox/BadLink.h"

#include <deque>
#include <map>
#include <optional>
#include <random>

namespace peers {

/// The ways between the server and its members, with the faults that they have been given.
class Wires {
public:
    explicit Wires(uint32_t lossSeed) : _random(lossSeed) {}

    void setFaults(const std::string& member, const RoomFaults& faults) { _faulty[member].faults = faults; }
    const RoomFaults& faults(const std::string& member) const;

    void sendText(const std::string& member, const std::string& roomId, std::string_view text);
    void sendDatagram(const std::string& member, const std::string& roomId, rtc::ByteSpan datagram);
    std::vector<RoomDelivery> takeOutgoing();

    /// In an incoming datagram `roomId` is whatever the member has addressed.
    void receiveDatagram(const std::string& member, const std::string& to, rtc::ByteSpan datagram);
    std::vector<RoomDelivery> takeIncoming();

private:
    struct Direction {
        /// With the times at which they arrive, in milliseconds.
        std::deque<std::pair<double, RoomDelivery>> underWay;
        rtc::BadLink link;
        std::optional<TcpTransfer> transfer;
    };

    struct Wire {
        RoomFaults faults;
        Direction up;
        Direction down;
    };

    /// Gives the time at which it arrives, or nothing if it is lost.
    std::optional<double> arrivalOf(size_t bytes, Direction& direction, const RoomLinkFaults& faults);
    void carry(Direction& direction, const RoomLinkFaults& faults, RoomDelivery datagram);
    void runTransfer(Direction& direction, const RoomLinkFaults& faults);
    std::vector<RoomDelivery> takeArrived(std::vector<RoomDelivery>& arrived, Direction Wire::*direction,
                                          RoomLinkFaults RoomFaults::*faults);

    /// The datagrams of all other members arrive at once.
    std::map<std::string, Wire> _faulty;
    std::vector<RoomDelivery> _outgoing;
    std::vector<RoomDelivery> _incoming;
    std::mt19937 _random;
};

} // namespace peers
