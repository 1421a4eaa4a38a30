#include "rtc/src/client/room/NetworkProcess.h"

#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/client/signalling/Events.h"
#include "rtc/src/client/signalling/Requests.h"

#include <algorithm>

namespace vyx {
namespace {

constexpr int64_t HeartTimeoutMs = 33'000;
/// Turns so far apart mean that the machine or the program has slept.
constexpr int64_t SleepMs = 3000;
/// For the server to answer after a sleep, in which nobody could hear it.
constexpr int64_t AnswerAfterSleepMs = 10'000;
constexpr int64_t HeartbeatMs = 3000;
constexpr int64_t RoundTripMs = 1000;
constexpr int64_t AudioLevelsMs = 200;
constexpr int64_t NetworkStateMs = 500;
constexpr int64_t StatisticsMs = 5001;

} // namespace

void NetworkProcess::run() {
    _requests.expireOverdueRequest();
    if (!_state.isJoined())
        return;
    const int64_t now = rtc::monotonicMs();
    if (_sinceTurn.elapsed() > SleepMs)
        _silentSinceMs = now - HeartTimeoutMs + AnswerAfterSleepMs;
    _sinceTurn.restart();
    if (now - std::max<int64_t>(_state.lastReceiveMs, _silentSinceMs) >= HeartTimeoutMs) {
        log(LogWarning, "[Room::_networkProcess] heart timeout");
        _requests.onHeartTimeout();
        return;
    }

    if (now - _state.lastSendMs >= HeartbeatMs)
        _requests.post(writeHeartRequest());
    else if (!_sinceRoundTrip)
        _sinceRoundTrip.emplace();
    else if (_sinceRoundTrip->restartAfter(RoundTripMs))
        _media.shareRoundTrip();

    _media.route().process();
    if (_sinceAudioLevels.restartAfter(AudioLevelsMs))
        notifyAudioLevels();
    if (_sinceNetworkState.restartAfter(NetworkStateMs))
        _media.isPerActor() ? notifyActorNetworks() : notifyOwnNetwork();
    _publisher.process();
    if (_sinceStatistics.restartAfter(StatisticsMs))
        _statistics.log();
}

void NetworkProcess::notifyAudioLevels() {
    EventObject levels;
    for (const ActorList::ActorPtr& actor : _state.actors.snapshot())
        if (actor->hasRole(VyxRoleSender))
            levels.addNumber(actor->id, actor->audioLevel());
    _state.reportIfChanged(VyxEvent::AudioLevels, levels.writeAs("VyxActor"), _lastAudioLevels);
}

void NetworkProcess::notifyOwnNetwork() {
    const LinkStatistics link = _media.route().statistics({}).value();
    const std::optional<int> grade = link.grade();
    if (!grade)
        return;
    const std::string body = EventObject().addNumber(_state.ownId, *grade).writeAs("VyxActor");
    if (body != _lastNetworkState)
        log(LogDetail, "_processNetworkDownStateNotify, rtt=%d, lost=%d, jitter=%d, recvBwStatus=%d, evalStatus=%d",
            link.sent.rtt.last, link.received->windowLossPercent, link.received->block.jitterMs, link.downloadLevel,
            *grade);
    _state.reportIfChanged(VyxEvent::OwnNetwork, body, _lastNetworkState);
}

void NetworkProcess::notifyActorNetworks() {
    EventObject grades;
    for (const ActorList::ActorPtr& actor : _state.actors.snapshot()) {
        const std::optional<LinkStatistics> link = _media.route().statistics(actor->id);
        if (actor->id != _state.ownId && actor->hasRole(VyxRoleSender) && link && link->grade())
            grades.addNumber(actor->id, *link->grade());
    }
    _state.reportIfChanged(VyxEvent::ActorNetwork, grades.writeAs("VyxActor"), _lastNetworkState);
}

} // namespace vyx
