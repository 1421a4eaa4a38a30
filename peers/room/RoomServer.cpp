#include "peers/room/RoomServer.h"

#include "peers/room/HostedRoom.h"

#include <set>

namespace peers {

using vyx::JsonValue;

struct RoomServer::State {
    explicit State(uint32_t lossSeed) : wires(lossSeed) {}

    HostedRoom* find(const std::string& roomId) {
        const auto room = rooms.find(roomId);
        return room == rooms.end() ? nullptr : &room->second;
    }

    HostedRoom& create(const JsonValue& join) {
        std::string id;
        do
            id = "room-" + std::to_string(++lastCreated);
        while (rooms.contains(id));
        created.insert(id);
        const RoomSettings settings{.title = join["room"]["title"].written(),
                                    .password = join["room"]["psswrd"].written(),
                                    .mode = uint32_t(join["room"]["mode"].toInteger()),
                                    .qualityGrade = int(join["media"]["vidqg"].toInteger())};
        return rooms.try_emplace(id, wires, id, settings).first->second;
    }

    void closeDesertedRooms() {
        std::erase_if(created,
                      [this](const std::string& id) { return find(id)->memberIds().empty() && rooms.erase(id); });
    }

    void takeArrivedDatagrams() {
        for (const RoomDelivery& datagram : wires.takeIncoming())
            for (auto& [id, room] : rooms)
                if (room.receiveDatagram(datagram.member, datagram.roomId, datagram.data))
                    break;
    }

    Wires wires;
    std::map<std::string, HostedRoom> rooms;
    /// The rooms that a join has made.
    std::set<std::string> created;
    uint64_t lastCreated = 0;
};

RoomServer::RoomServer(uint32_t lossSeed) : _state(std::make_unique<State>(lossSeed)) {}

RoomServer::~RoomServer() = default;

bool RoomServer::openRoom(const std::string& roomId, const RoomSettings& settings) {
    RoomSettings escaped = settings;
    for (std::string* const text : {&escaped.title, &escaped.password, &escaped.data})
        *text = JsonValue::escape(*text);
    return _state->rooms.try_emplace(roomId, _state->wires, roomId, escaped).second;
}

void RoomServer::closeRoom(const std::string& roomId) {
    if (HostedRoom* const room = _state->find(roomId))
        room->remove(room->memberIds(), "over");
    _state->created.erase(roomId);
    _state->rooms.erase(roomId);
}

void RoomServer::removeMember(const std::string& roomId, const std::string& member, const std::string& reason) {
    if (HostedRoom* const room = _state->find(roomId))
        room->remove({member}, reason);
}

void RoomServer::receiveText(const std::string& member, const std::string& roomId, std::string_view text) {
    const RoomFaults& faults = _state->wires.faults(member);
    if (faults.silent)
        return;
    const JsonValue request = JsonValue::parsed(text);
    const std::string& word = request["req"].written();
    if (!faults.refusal.empty() && expectsReply(word))
        _state->wires.sendText(member, roomId, replyTo(word, faults.refusal).write());
    else if (HostedRoom* const room = _state->find(roomId))
        room->receiveRequest(member, request);
    else if (roomId.empty() && word == "join")
        _state->create(request).receiveRequest(member, request);
    else
        _state->wires.sendText(member, roomId, {});
    _state->closeDesertedRooms();
}

void RoomServer::receiveDatagram(const std::string& member, const std::string& to, rtc::ByteSpan datagram) {
    _state->wires.receiveDatagram(member, to, datagram);
    _state->takeArrivedDatagrams();
}

void RoomServer::process() {
    _state->takeArrivedDatagrams();
    for (auto& [id, room] : _state->rooms)
        room.process();
    _state->closeDesertedRooms();
}

std::vector<RoomDelivery> RoomServer::takeDeliveries() {
    return _state->wires.takeOutgoing();
}

std::vector<std::string> RoomServer::members(const std::string& roomId) const {
    const HostedRoom* const room = _state->find(roomId);
    return room ? room->memberIds() : std::vector<std::string>();
}

void RoomServer::setFaults(const std::string& member, const RoomFaults& faults) {
    _state->wires.setFaults(member, faults);
}

} // namespace peers
