#pragma once

#include "rtc/src/client/room/RoomRequests.h"
#include "rtc/src/client/room/RoomStatistics.h"

namespace vyx {

/// A room's periodic work: time-outs, the heartbeat, the media sessions' own turn, the push, and the events that tell
/// of audio levels and of the network. It runs on the client's task only.
class NetworkProcess {
public:
    static constexpr std::chrono::milliseconds Period{30};

    NetworkProcess(RoomState& state, RoomRequests& requests, RoomMedia& media, RoomPublisher& publisher,
                   const RoomStatistics& statistics)
        : _state(state), _requests(requests), _media(media), _publisher(publisher), _statistics(statistics) {}

    void run();

private:
    void notifyAudioLevels();
    void notifyOwnNetwork();
    void notifyActorNetworks();

    RoomState& _state;
    RoomRequests& _requests;
    RoomMedia& _media;
    RoomPublisher& _publisher;
    const RoomStatistics& _statistics;

    rtc::Stopwatch _sinceTurn;
    /// Earlier silence doesn't count.
    int64_t _silentSinceMs = 0;
    std::optional<rtc::Stopwatch> _sinceRoundTrip;
    rtc::Stopwatch _sinceAudioLevels = rtc::Stopwatch::due();
    rtc::Stopwatch _sinceNetworkState = rtc::Stopwatch::due();
    rtc::Stopwatch _sinceStatistics = rtc::Stopwatch::due();
    std::string _lastAudioLevels;
    std::string _lastNetworkState;
};

} // namespace vyx
