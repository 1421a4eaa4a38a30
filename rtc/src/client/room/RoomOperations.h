#pragma once

#include "rtc/src/client/room/ClientServices.h"

#include <map>

namespace vyx {

class Room;

/// The rooms of one client. It checks the caller's arguments, finds or makes the room, and routes what arrives. Its
/// lock guards the registry only, and is never held while a room works. See Vyx.h for the operations that are there
/// too.
class RoomOperations {
public:
    explicit RoomOperations(MediaStreams& streams);
    ~RoomOperations();

    std::string GetUri() const;
    void RecvData(bool isSignal, std::string_view roomId, rtc::ByteSpan data);

    void Join(const std::string& roomId, const std::string& password, const std::string& nick, int roles);
    /// Has the server make a room, one at a time; the event Join names it. `parameters` may have "VyxVideoQualityGrade"
    /// and "VyxVideoAspect".
    void Create(const std::string& title, const std::string& password, const std::string& nick, int mode,
                const std::string& parameters);
    void Leave(const std::string& roomId);
    void SetActors(const std::string& roomId, bool inverse, const std::optional<VyxActorIds>& actorIds,
                   const std::string& attributes);
    void SetRoom(const std::string& roomId, const std::string& attributes);
    void Kick(const std::string& roomId, bool inverse, const VyxActorIds& actorIds);
    /// Only a chat that can't be sent is answered.
    void Chat(const std::string& roomId, const std::string& text, bool inverse,
              const std::optional<VyxActorIds>& actorIds);
    void SubscribeVideos(const std::string& roomId, const std::vector<VyxSubscription>& subscriptions);
    void UnsubscribeVideos(const std::string& roomId, const VyxActorIds& actorIds);

    /// These give -3 for an unknown room, else the component's result.
    int SetVideoCapture(const std::string& roomId, const std::string& captureId);
    int SetScreenCapture(const std::string& roomId, const std::string& captureId);
    int SetAdaptiveAspect(const std::string& roomId, bool enable, float ratio);
    /// Without a room id the file is for every stream that sends sound.
    int SetAudioSendFile(const std::string& roomId, const std::string& path);

    /// These give -3 for an unknown room; see RoomPublisher.
    int SetDeliverParams(const std::string& roomId, int layer, int mode);
    int StartPush(const std::string& roomId, const std::string& url);
    int StopPush(const std::string& roomId);
    int StartRecord(const std::string& roomId, const std::string& path, bool audio, bool video);
    int StopRecord(const std::string& roomId);

    void SetNetworkLimits(const VyxNetworkLimits& limits, bool isSend);

    std::string GetActorStatistics(const std::string& roomId, const std::string& actorId) const;
    std::string GetNetworkStatistics(const std::string& roomId) const;
    std::string GetConfigStatistics(const std::string& roomId) const;

protected:
    ClientServices& services() { return _services; }
    /// Gives 0, -1 or -8, as Vyx_Config does.
    int configure(const std::string& uri, VyxSendCb sendSignal, VyxSendCb sendMedia);
    /// In byte order.
    std::vector<std::string> roomIds() const;
    /// Takes the callbacks away and closes every room, without a word to anybody. Returns when no callback runs.
    void disconnect();

private:
    using RoomPtr = std::shared_ptr<Room>;
    using Rooms = std::map<std::string, RoomPtr, std::less<>>;

    RoomPtr findRoom(std::string_view roomId) const;
    /// Without one the request is answered here.
    RoomPtr roomForRequest(const std::string& roomId, VyxEvent type);
    /// The room of that id, or a new one if there is none or it is being left.
    RoomPtr roomToJoin(const std::string& roomId);
    void dropRoom(Room& room);
    bool isOnline() const;
    void refuseJoin(const std::string& roomId, int code, const char* reason);

    void onRecvSignal(const std::string& roomId, std::string_view text);
    /// The room that is being created takes the id under which its join reply comes.
    RoomPtr nameCreatedRoom(const std::string& roomId);
    void onRecvMedia(std::string_view roomId, rtc::ByteSpan datagram);

    ClientServices _services;
    mutable std::mutex _mutex;
    std::string _uri;
    Rooms _rooms;
};

} // namespace vyx
