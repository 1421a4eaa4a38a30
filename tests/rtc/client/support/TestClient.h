#pragma once

#include "rtc/src/client/room/RoomOperations.h"
#include "tests/rtc/client/support/SimulatedStreams.h"

namespace support {

struct OwnStreams {
    SimulatedStreams streams;
};

/// A room client on simulated streams that keeps what it sends and reports. It needs a running runtime.
class TestClient : public OwnStreams, public vyx::RoomOperations {
public:
    struct Sent {
        std::string to;
        bool isSignal = false;
        rtc::Bytes data;
    };

    explicit TestClient(const std::string& uri);
    ~TestClient();

    using RoomOperations::configure;
    using RoomOperations::disconnect;
    bool hasRooms() const { return !roomIds().empty(); }

    void receive(const std::string& roomId, std::string_view text) { RecvData(true, roomId, rtc::asBytes(text)); }

    std::vector<Sent> takeSent();
    /// The signalling texts among them.
    std::vector<std::string> takeRequests();
    /// The texts of replies and of events up to Room, and of RenderTags. That of a reply begins with "reply ".
    std::vector<std::string> takeEvents();
    /// The texts of the events that tell of media, which come and go with the time.
    std::vector<std::string> takeEvents(VyxEvent type);

    const std::string id;
    /// What the signalling callback answers.
    std::atomic<int> sendResult = 0;
    /// Runs inside the event callback.
    std::function<void(bool isReply, VyxEvent type)> onEvent;

private:
    std::mutex _mutex;
    std::vector<Sent> _sent;
    std::vector<std::string> _events;
    std::map<VyxEvent, std::vector<std::string>> _mediaEvents;
};

} // namespace support
