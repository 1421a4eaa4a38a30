#pragma once

#include "rtc/src/client/room/NetworkProcess.h"
#include "rtc/src/client/room/RoomMessages.h"
#include "rtc/src/zos/OwnedTimer.h"

namespace vyx {

/// One room, from its join until it is left or lost; joining again makes a new one. It owns the pieces that do the
/// work, and itself only begins requests and applies the join reply. Whoever calls it holds a shared pointer meanwhile.
class Room : public std::enable_shared_from_this<Room> {
public:
    /// Takes the room out of its owner's hands, and closes it.
    using Drop = std::function<void(Room&)>;

    Room(ClientServices& services, std::string roomId, std::string ownId, Drop drop);
    ~Room();

    // Nicks, titles and chat texts come escaped.
    void create(const std::string& title, const std::string& password, const std::string& nick, int mode,
                std::string_view parameters);
    void join(const std::string& password, const std::string& nick, uint32_t roles);
    /// The media ends at once, the room with the reply.
    void leave();
    void kick(bool inverse, const VyxActorIds& actorIds);
    void setActor(bool inverse, const VyxActorIds& actorIds, std::string_view attributes);
    void setRoom(std::string_view attributes);
    void chat(const std::string& text, bool inverse, const VyxActorIds& actorIds);
    void subscribeVideos(const std::vector<VyxSubscription>& subscriptions);
    void unsubscribeVideos(const VyxActorIds& ids);

    void onReply(const JsonValue& reply, bool isEmptyText);
    void onMessage(const JsonValue& message);
    void recvMediaPacket(rtc::ByteSpan datagram) { _media.recvMediaPacket(datagram); }

    std::string id() const { return _state.id(); }
    /// For a room that is being created, when the server has named it.
    void setRoomId(const std::string& roomId) { _state.setId(roomId); }
    bool isEnding() const { return _state.ending; }
    RoomChannels& channels() { return _media.channels(); }
    RoomPublisher& publisher() { return _publisher; }
    const RoomStatistics& statistics() const { return _statistics; }

    /// Ends its timer, streams and requests for good. A request that waits is told that the room is gone.
    void close();
    /// Has the request that waits go unanswered instead.
    void abandonRequest() { _requests.abandon(); }

private:
    void sendJoin(bool isCreate, RoomInfo room, const ActorInfo& actor, const JoinMedia& media);
    bool startRunning();
    void stopRunning();
    bool noteWantedStates(const JsonValue& states, const JsonValue& mask);
    void onJoinReply(const RoomRequests::Request& request, const JsonValue& reply);
    /// Gives those of the actors that the caller is to hear of.
    ActorInfos addActors(const ActorInfos& actors);

    const SrtpKeys _localKeys = SrtpKeys::draw();
    RoomState _state;
    RoomRequests _requests;
    RoomMedia _media{_state};
    RoomMessages _messages{_state, _requests, _media};
    RoomPublisher _publisher{_state, _media.channels()};
    RoomStatistics _statistics{_state, _media, _publisher};
    NetworkProcess _networkProcess{_state, _requests, _media, _publisher, _statistics};

    std::mutex _timerMutex;
    rtc::OwnedTimer _timer;
    bool _isRunning = false;
};

} // namespace vyx
