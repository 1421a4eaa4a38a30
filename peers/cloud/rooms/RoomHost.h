#pragma once

#include "peers/cloud/media/ServiceEndpoint.h"
#include "peers/room/RoomServer.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "rtc/src/zos/LoopThread.h"

#include <map>
#include <set>

namespace peers {

class MediaService;

/// Runs the room server behind the members' media sessions: signalling on file stream 0, media on stream 1. All of it
/// happens on one thread of its own. Any thread may call, and but for `members` nobody waits.
class RoomHost {
public:
    struct Admission {
        Common::String endpoint;
        Common::String ticket;
    };

    /// `media` must outlive it.
    explicit RoomHost(MediaService& media);
    ~RoomHost();

    void openRoom(const std::string& roomId, const RoomSettings& settings);
    void closeRoom(const std::string& roomId);
    void kick(const std::string& roomId, const std::string& member);

    /// Opens an endpoint for one member and one room. It is closed when it has not been used within a minute, and when
    /// `isLoggedIn`, which is asked on the host's thread, says no.
    Admission admit(const std::string& roomId, const std::string& member, std::function<bool()> isLoggedIn);

    std::vector<std::string> members(const std::string& roomId);
    void setFaults(const std::string& member, const RoomFaults& faults);
    /// While it lasts, nothing gets through that member's media sessions in either direction.
    void setOutage(const std::string& member, bool isOut);

private:
    class Listener;
    using LinkId = uint64_t;

    struct Link {
        std::string roomId;
        std::string member;
        std::function<bool()> isLoggedIn;
        Common::Handle<ServiceEndpoint> endpoint;
        rtc::Stopwatch age{};
        bool hasSpoken = false;
    };

    /// Runs the work on the host's thread, and sends what the server has to say afterwards.
    void post(std::function<void()> work);
    void deliver();

    void onText(LinkId id, const Common::Stream& text);
    void onDatagram(LinkId id, const Common::Stream& datagram);
    void onClosed(LinkId id);
    void applyOutage(const Link& link) const;
    void keepTicking();
    void closeAbandonedLinks();

    MediaService& _media;
    std::atomic<LinkId> _lastLinkId = 0;

    RoomServer _server;
    std::map<LinkId, Link> _links;
    /// By room and member. One who enters again has two links for a while; the one that has spoken last counts.
    std::map<std::pair<std::string, std::string>, LinkId> _seats;
    std::set<std::string> _outages;
    bool _isTicking = false;
    rtc::Stopwatch _sinceCheck;

    std::optional<rtc::LoopThread> _thread{"rooms"};
    const std::shared_ptr<rtc::MainQueue> _queue = _thread->queue();
};

} // namespace peers
