#include "app/rooms/services/BuyerRoomService.h"

#include "app/base/Combine.h"
#include "app/base/Mapper.h"
#include "app/data/ModelCenter.h"
#include "app/data/Order.h"
#include "app/rooms/RoomLog.h"
#include "app/rooms/model/RoomErrors.h"

namespace mirovo {

namespace {

/// The host's clock counts as running while its last tick is no older than this.
constexpr qint64 FreshTickSeconds = 2;
/// Longer than the conference takes to tell us of a member, also after an outage.
constexpr qint64 LongestElsewhereSeconds = 30;
/// After their login to the socket, a host says by then that the clock runs or that the meeting is paused.
constexpr auto LongestReturn = 3s;
/// Whoever has been on the room socket for so many seconds has heard the clock, if it runs.
constexpr qint64 LongestSilence = 10;
/// After a longer one the app was frozen, and has yet to hear the clock.
constexpr auto LongestGap = 10s;

} // namespace

BuyerRoomService::BuyerRoomService(Options options, XKSocketManager& socketManager)
    : BaseRoomService(std::move(options.orderId), socketManager), _sendOnStartService(options.sendOnStartService) {
    logRoom("Send on start service = %1", QString::number(_sendOnStartService));
}

Signal<QString> BuyerRoomService::findConference(const Ref<Room>& room) {
    if (room->live().isEmpty())
        return Signal<QString>::fail(roomError::HostNotThere);
    return confService().queryConference(room->live()).map([](const ConferenceService::Found& found) {
        return found.uri;
    });
}

void BuyerRoomService::prepareRoom() {
    _saidState = SpeakState::None;
    _isNoticed = _isForgotten = _isClockRunning = false;
    _due = 0;
    startTimeForOffline();
    BaseRoomService::prepareRoom();
    onSocketIsBackSig.subscribe(visitBag(), [this] {
        _onlineDuration = 0;
        checkOrderState();
    });
    const auto isOfHost = [this](const Ref<RoomMember>& member) { return isHost(member->userId); };
    merge(onMemberDidJoinSig, onMemberDidLeaveSig).filter(isOfHost).subscribe(visitBag(), [this] {
        // In each visit the host knows only what is said from then on.
        _isNoticed = false;
        // The clock may stand until the host starts it anew. If it runs, the next tick says so.
        onClock(false);
    });
    onMemberDidLeaveSig.filter(isOfHost).subscribe(visitBag(), [this] { setDue(MTC_CONF_MEDIA_VIDEO, false); });
}

uint32_t BuyerRoomService::forwardedMediaOf(const RoomMember& member) const {
    return isHost(member.userId) ? MTC_CONF_MEDIA_ALL : MTC_CONF_MEDIA_AUDIO;
}

bool BuyerRoomService::handleMessage(const RoomMessage& message) {
    const bool isOver = message.action() == RoomAction::Stop || message.action() == RoomAction::Timeout;
    if (ending() != RoomAction::None && !isOver)
        return false;
    const Ref<RoomMember> sender = member(message.fromSocketName);
    if (message.type == "logout" && sender && sender == myself())
        _isForgotten = true;
    if (isForAnotherGuest(message))
        return false;
    const bool passes = BaseRoomService::handleMessage(message);
    switch (message.action()) {
    case RoomAction::Duration:
        onUpdateDuration(message.content.toInt64());
        break;
    case RoomAction::RespondSpeak:
        onRespondSpeak(message.content.toBool());
        break;
    case RoomAction::Pause:
        onServicePause();
        break;
    case RoomAction::Stop:
    case RoomAction::Timeout:
        onEnd(message.action());
        break;
    case RoomAction::CreateRoom:
        onCreateRoom();
        return false;
    case RoomAction::EnableVideo:
    case RoomAction::DisableVideo:
        setDue(MTC_CONF_MEDIA_VIDEO, message.action() == RoomAction::EnableVideo);
        break;
    default:
        break;
    }
    return passes;
}

// A host of another make may say to all what is meant for one guest. Whoever obeyed it by mistake would be seen or
// heard without knowing. Being turned off does no such harm.
bool BuyerRoomService::isForAnotherGuest(const RoomMessage& message) const {
    if (_sendOnStartService || _isForgotten || message.toSocketId != "all")
        return false;
    // Such a host doesn't know the connection of a guest who has booked late either, and answers them in this way.
    const bool isGrant = message.action() == RoomAction::RespondSpeak && message.content.toBool();
    return message.action() == RoomAction::EnableVideo || (isGrant && _saidState != SpeakState::Requested);
}

void BuyerRoomService::onUpdateDuration(qint64 seconds) {
    stopTimer();
    state = RoomState::Serving;
    serviceDuration = seconds;
    _offlineDuration = 0;
    _orderCheck.dispose();
    pauseDuration = 0;
    expectTick();
    onClock(true);
}

void BuyerRoomService::tellHowThingsStand(const Ref<RoomMember>& member) {
    if (member == myself())
        member->speakState = _saidState;
    if (member == myself() || isHost(member->userId))
        _isForgotten = false;
    if (!isHost(member->userId))
        return;
    _hostsFirstWord = MainQueue::after(LongestReturn, [this] { onHostIsSilent(); });
    constexpr RoomAction Words[] = {RoomAction::EndSpeak, RoomAction::RequestSpeak, RoomAction::Speaking};
    if (_isNoticed || _saidState != SpeakState::None)
        (void)sayTo(member, Words[int(_saidState)]);
    _isNoticed = _saidState != SpeakState::None;
}

// A host who comes back before the first report starts the clock anew. Later they go on with it, and its silence is the
// network's.
void BuyerRoomService::onHostIsSilent() {
    if (!isClockSilent() || serviceDuration() >= ReportSeconds)
        return;
    onClock(false);
    state = RoomState::Idle;
}

void BuyerRoomService::setSpeakState(SpeakState speakState) {
    _saidState = speakState;
    _isNoticed |= speakState != SpeakState::None;
    setDue(MTC_CONF_MEDIA_AUDIO, speakState == SpeakState::Speaking);
}

BuyerRoomService::Echo BuyerRoomService::requestSpeak() {
    // The host has just given the floor unasked, and to ask for it would give it back. But whoever learns of it only by
    // this tap, since the echo is late or lost, must be able to close their microphone by the next.
    if (_saidState == SpeakState::Speaking) {
        myself()->speakState = SpeakState::Speaking;
        return Echo::empty();
    }
    setSpeakState(SpeakState::Requested);
    return sayToAll(RoomAction::RequestSpeak);
}

void BuyerRoomService::lowerHand() {
    setSpeakState(SpeakState::None);
    myself()->speakState = SpeakState::None;
}

void BuyerRoomService::onRespondSpeak(bool granted) {
    if (!granted)
        return (void)endSpeak();
    setSpeakState(SpeakState::Speaking);
    (void)sayToAll(RoomAction::Speaking);
}

BuyerRoomService::Echo BuyerRoomService::endSpeak() {
    setSpeakState(SpeakState::None);
    return sayToAll(RoomAction::EndSpeak);
}

void BuyerRoomService::onClock(bool isRunning) {
    if (std::exchange(_isClockRunning, isRunning) != isRunning && _sendOnStartService)
        _due = isRunning ? uint32_t(MTC_CONF_MEDIA_ALL) : 0;
    sendWhatIsDue();
}

void BuyerRoomService::setDue(uint32_t media, bool isDue) {
    // In a meeting for two nothing is sent before the clock runs, whatever the host says.
    if (!_sendOnStartService || _isClockRunning)
        _due = isDue ? _due | media : _due & ~media;
    sendWhatIsDue();
}

void BuyerRoomService::sendWhatIsDue() {
    if (!isInMeeting())
        return;
    // The host's word may come before the news that they are in the conference, or after that of their leaving. Without
    // a host the other guests of a group still hear whoever speaks.
    const uint32_t audible = _sendOnStartService ? 0 : _due & MTC_CONF_MEDIA_AUDIO;
    const uint32_t due = host()->confInfo ? _due : audible;
    const uint32_t change = due ^ confService().sendingMediaType();
    if (change & due)
        confService().startSendMediaType(change & due);
    if (change & ~due)
        confService().stopSendMediaType(change & ~due);
}

void BuyerRoomService::onServicePause() {
    onClock(false);
    startTimerForPause();
    state = RoomState::Paused;
}

// Nobody leaves a sound meeting for a word that comes late, or of a host who hasn't heard yet that we are with them.
void BuyerRoomService::onCreateRoom() {
    const auto obeyIfAlone = [this] {
        if (!host()->confInfo)
            onEnd(RoomAction::CreateRoom);
    };
    const auto obeyIfElsewhere = [this](const Ref<Room>& present) {
        if (present->live() != room()->live())
            onEnd(RoomAction::CreateRoom);
    };
    Room::roomInfo(orderId()).onEmpty(obeyIfAlone).subscribe(visitBag(), obeyIfElsewhere, obeyIfAlone);
}

void BuyerRoomService::onEnd(RoomAction action) {
    // A guest who was left behind in an old conference may come back, until the meeting itself is over.
    const bool wasLeftBehind = ending() == RoomAction::CreateRoom && action != RoomAction::CreateRoom;
    if (ending() != RoomAction::None && !wasLeftBehind)
        return;
    if (action == RoomAction::CreateRoom)
        logRoom("创建房间卖家新房间");
    end(action);
}

void BuyerRoomService::startTimeForOffline() {
    _offlineDuration = _elsewhereDuration = 0;
    _onlineDuration = LongestSilence;
    onOfflineSig.subscribe(visitBag(), [this] { checkOrderState(); });
    timerSignal(LongestGap).subscribe(visitBag(), [this] {
        ++_offlineDuration;
        logRoom("卖家socket掉线累计时长 %1", QString::number(_offlineDuration));
        checkThatHostIsHere();
        _onlineDuration = isConnected() ? _onlineDuration + 1 : 0;
        if (_onlineDuration == LongestSilence && _offlineDuration >= LongestSilence)
            checkOrderState();
        if (_offlineDuration % 60 == 0)
            onOfflineSig.send(_offlineDuration);
    });
}

// The host's word of the end is lost when our socket is down.
void BuyerRoomService::checkOrderState() {
    if (!ModelCenter::sharedCenter().loginUser() || !_orderCheck.isDisposed())
        return;
    _orderCheck = duringVisit(Order::getOrderStateWithId(orderId())).listen([this](const QJsonValue& order) {
        if (numberOf(order["status"]).toBool() && !mayGoOn())
            onEnd(RoomAction::Stop);
        else
            checkPause();
    });
}

// The service may go by the booked end, but a meeting that began late or was paused goes on. We would hear its clock,
// unless that is paused, or our socket or the host's is down.
bool BuyerRoomService::mayGoOn() const {
    if (isConnected() && _onlineDuration < LongestSilence)
        return true;
    const bool isPaused = state() == RoomState::Paused && pauseDuration() < Schedule::LongestPause;
    const bool isCutOff = !isConnected() || (state() == RoomState::Serving && !host()->isOnSocket());
    return host()->confInfo && (isPaused || isCutOff);
}

// A host whose app has died can't say that the pause has lasted too long, nor come back after it. One of another make
// doesn't repeat the word of a pause that is lost when our socket is down.
void BuyerRoomService::checkPause() {
    Room::roomInfo(orderId()).subscribe(visitBag(), [this](const Ref<Room>& present) {
        const Ref<Schedule> slot = present->timeInfo();
        if (!slot || !slot->isPaused())
            return;
        // The record may add up all pauses of the meeting.
        const bool isLong = std::max(_offlineDuration, pauseDuration()) >= Schedule::LongestPause;
        if (isLong && slot->isPausedTooLong())
            onEnd(RoomAction::Timeout);
        else if (isInMeeting() && state() != RoomState::Paused)
            onServicePause();
    });
}

// The word of a new conference is said once. It is lost when our socket is down, and never said by a host whose entry
// failed after the conference was recorded. The guest would pay for a room in which nobody is seen or heard.
void BuyerRoomService::checkThatHostIsHere() {
    if (host()->confInfo)
        _elsewhereDuration = 0;
    else if (_offlineDuration <= FreshTickSeconds && ++_elsewhereDuration == LongestElsewhereSeconds)
        onEnd(RoomAction::CreateRoom);
}

} // namespace mirovo
