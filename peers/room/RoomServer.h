#pragma once

#include "peers/room/RoomTypes.h"

#include <memory>

namespace peers {

/// The far side of the room client: it keeps rooms, answers their signalling, and forwards their media by subscription
/// and layer. Its rules are in docs/room-client.md.
///
/// It has no socket, thread or lock, and calls nobody. Its owner feeds it what arrives, calls `process` every 10 to
/// 30 ms, and after each call carries what `takeDeliveries` gives to the members. The time is the stack's clock.
/// A `member` is an actor id (the user's URI) that the owner vouches for.
class RoomServer {
public:
    /// The same faults lose the same datagrams again, until they are given another seed.
    explicit RoomServer(uint32_t lossSeed = 1);
    ~RoomServer();

    /// False when the id is in use. A room stays, also an empty one, until it is closed.
    bool openRoom(const std::string& roomId, const RoomSettings& settings);
    /// Tells its members that it is "over".
    void closeRoom(const std::string& roomId);
    /// Takes a member out and tells everybody why: "kick", or "timeout" for one whose connection has ended. Harmless
    /// for one that is not in the room.
    void removeMember(const std::string& roomId, const std::string& member, const std::string& reason);

    /// One whole text. A join without a room id creates a room, which lasts until its last member has left.
    void receiveText(const std::string& member, const std::string& roomId, std::string_view text);
    /// `to` is what the client's send callback was given: the room id or, in per-actor mode, an actor id.
    void receiveDatagram(const std::string& member, const std::string& to, rtc::ByteSpan datagram);
    /// Sends what is due, and takes out whoever has been silent for a minute.
    void process();
    /// What is to go out, in order.
    std::vector<RoomDelivery> takeDeliveries();

    /// Those who have joined, in the order of their ids.
    std::vector<std::string> members(const std::string& roomId) const;
    /// They hold in every room, until they are set again.
    void setFaults(const std::string& member, const RoomFaults& faults);

private:
    struct State;

    const std::unique_ptr<State> _state;
};

} // namespace peers
