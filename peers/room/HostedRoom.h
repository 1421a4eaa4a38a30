#pragma once

#include "peers/room/Forwarder.h"
#include "peers/room/Wires.h"

namespace peers {

/// One room of the server: its signalling, and the way to its media half.
class HostedRoom {
public:
    /// The texts of `settings` are as they are to stand in the JSON.
    HostedRoom(Wires& wires, const std::string& id, const RoomSettings& settings);

    void receiveRequest(const std::string& from, const vyx::JsonValue& request);
    /// False when the datagram is not for this room.
    bool receiveDatagram(const std::string& from, const std::string& to, rtc::ByteSpan datagram);
    void process();

    /// Tells everybody, those who go included.
    void remove(const VyxActorIds& ids, const std::string& reason);
    VyxActorIds memberIds() const;

private:
    void onJoin(const std::string& from, const vyx::JsonValue& request);
    std::optional<std::string> joinRefusal(const std::string& from, const vyx::JsonValue& request);
    Member& admit(const std::string& id, const std::string& offeredKeys);
    vyx::JsonValue joinReply() const;

    void onMemberRequest(Member& from, const std::string& word, const vyx::JsonValue& request);
    void onActor(const vyx::JsonValue& request);
    void onRoom(const vyx::JsonValue& changes);
    void onChat(const Member& from, const vyx::JsonValue& request);
    void onSubscribe(Member& from, const vyx::JsonValue& pictures);
    void setSharer(const std::string& id);

    /// The members that "actorId" and "inverse" name.
    VyxActorIds addressed(const vyx::JsonValue& request) const;
    /// Of the leaver, unlike `remove`, only the others hear.
    void removeQuietly(const std::string& id, const std::string& reason);
    void forget(const std::string& id);
    void send(const std::string& to, const vyx::JsonValue& value);
    void publish(const vyx::JsonValue& message, const std::string& except = {});
    bool isPerActor() const { return _room.info.mode & vyx::RoomInfo::PerActorMode; }

    Wires& _wires;
    const size_t _capacity;
    const int _qualityGrade;
    RoomRecord _room;
    Forwarder _forwarder{_room};
    uint16_t _lastIndex = 0;
};

/// A reply that says yes or, with a reason, no.
vyx::JsonValue replyTo(const std::string& word, const std::optional<std::string>& refusal = {});
bool expectsReply(const std::string& word);

} // namespace peers
