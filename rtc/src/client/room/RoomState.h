#pragma once

#include "rtc/src/client/room/ActorList.h"
#include "rtc/src/client/room/ClientServices.h"

namespace vyx {

/// What the pieces of a room share. Any thread may use it: texts and records are copied under a lock that is a leaf.
class RoomState {
public:
    /// The id of a room that the server hasn't named yet.
    static constexpr std::string_view PlaceholderId = "___________________";

    /// Reads the configuration file in the log folder.
    RoomState(ClientServices& client, std::string roomId, std::string ownActorId);

    std::string id() const;
    /// The id that the caller and the server are told: empty in place of the placeholder.
    std::string publicId() const;
    void setId(const std::string& roomId);

    RoomInfo info() const;
    void setInfo(const RoomInfo& info);
    /// The id of the actor that shares its screen, or empty.
    std::string sharer() const;
    bool isSharing() const { return sharer() == ownId; }

    std::shared_ptr<const MediaProfile> profile() const;
    void setProfile(const MediaProfile& profile);

    /// From the join reply until the room is left or lost.
    bool isJoined() const { return joined && !ending; }
    ActorList::ActorPtr ownActor() const { return actors.find(ownId); }
    /// Our sender index; -1 when the server doesn't list us.
    int ownIndex() const;

    /// Events that answer no request.
    void report(VyxEvent type, std::string_view body) const;
    /// `last` is the body that was reported before, and becomes this one.
    void reportIfChanged(VyxEvent type, const std::string& body, std::string& last) const;
    void reportMediaFailure(VyxEvent failed, const char* reason) const;
    /// Gives the callback's result; sends nothing once the room is ending.
    int sendMedia(std::string_view to, rtc::ByteSpan datagram) const;

    ClientServices& services;
    const std::string ownId;

    std::atomic<bool> joined = false;
    /// A leave has been asked for, or the room has been dropped. There is no way back.
    std::atomic<bool> ending = false;
    /// On the stack's monotonic clock.
    std::atomic<int64_t> lastReceiveMs = 0;
    std::atomic<int64_t> lastSendMs = 0;
    /// The protection of what we send.
    std::atomic<bool> audioFec = false;
    std::atomic<int> videoFecPercent = 0;

    ActorList actors;

private:
    mutable std::mutex _mutex;
    std::string _id;
    RoomInfo _info;
    std::shared_ptr<const MediaProfile> _profile;
};

} // namespace vyx
