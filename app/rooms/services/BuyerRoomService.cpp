#include "app/rooms/services/BuyerRoomService.h"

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
    startTimeForOffline();
    BaseRoomService::prepareRoom();
    onSocketIsBackSig.subscribe(visitBag(), [this] { checkOrderState(); });
    onMemberDidJoinSig.subscribe(visitBag(), [this](const Ref<RoomMember>& member) {
        // The clock may stand until the host starts it anew. If it runs, its next tick has us send again.
        if (_sendOnStartService && isHost(member->userId))
            confService().stopSendMediaType(MTC_CONF_MEDIA_ALL);
    });
}

uint32_t BuyerRoomService::forwardedMediaOf(const RoomMember& member) const {
    return isHost(member.userId) ? MTC_CONF_MEDIA_ALL : MTC_CONF_MEDIA_AUDIO;
}

bool BuyerRoomService::handleMessage(const RoomMessage& message) {
    const bool isOver = message.action() == RoomAction::Stop || message.action() == RoomAction::Timeout;
    if (ending() != RoomAction::None && !isOver)
        return false;
    const bool passes = BaseRoomService::handleMessage(message);
    if (message.type == "login" && isHost(message.fromSocketName))
        repeatSpeakState();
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
        confService().startSendMediaType(MTC_CONF_MEDIA_VIDEO);
        break;
    case RoomAction::DisableVideo:
        confService().stopSendMediaType(MTC_CONF_MEDIA_VIDEO);
        break;
    default:
        break;
    }
    return passes;
}

void BuyerRoomService::onUpdateDuration(qint64 seconds) {
    stopTimer();
    state = RoomState::Serving;
    serviceDuration = seconds;
    _offlineDuration = 0;
    _clockedHost = member(room()->user()->userId())->confInfo;
    expectTick();
    if (_sendOnStartService && confService().sendingMediaType() == 0)
        confService().startSendMediaType(MTC_CONF_MEDIA_ALL);
}

bool BuyerRoomService::awaitsStart() const {
    const Ref<ConfMember>& host = member(room()->user()->userId())->confInfo;
    return isClockSilent() && host && host != _clockedHost;
}

void BuyerRoomService::repeatSpeakState() {
    const Ref<RoomMember> me = myself();
    if (me && me->speakState() != SpeakState::None)
        (void)sayTo(member(room()->user()->userId()),
                    me->speakState() == SpeakState::Speaking ? RoomAction::Speaking : RoomAction::RequestSpeak);
}

void BuyerRoomService::onRespondSpeak(bool granted) {
    if (!granted)
        return (void)endSpeak();
    confService().startSendMediaType(MTC_CONF_MEDIA_AUDIO);
    (void)sayToAll(RoomAction::Speaking);
}

BuyerRoomService::Echo BuyerRoomService::endSpeak() {
    if (room())
        confService().stopSendMediaType(MTC_CONF_MEDIA_AUDIO);
    return sayToAll(RoomAction::EndSpeak);
}

void BuyerRoomService::onServicePause() {
    if (_sendOnStartService)
        confService().stopSendMediaType(MTC_CONF_MEDIA_ALL);
    // The host says it again to whoever logs in.
    if (state() == RoomState::Paused)
        return;
    pauseDuration = 0;
    state = RoomState::Paused;
    startTimerForPause();
}

// The host says so only after the guests have been called, and some of them are in the new conference by then.
void BuyerRoomService::onCreateRoom() {
    const auto obey = [this] { onEnd(RoomAction::CreateRoom); };
    const auto obeyIfElsewhere = [this, obey](const Ref<Room>& present) {
        if (present->live() != room()->live())
            obey();
    };
    Room::roomInfo(orderId()).onEmpty(obey).subscribe(visitBag(), obeyIfElsewhere, obey);
}

void BuyerRoomService::onEnd(RoomAction action) {
    // A guest who was left behind in an old conference may come back, until the meeting itself is over.
    const bool wasLeftBehind = ending() == RoomAction::CreateRoom && action != RoomAction::CreateRoom;
    if (ending() != RoomAction::None && !wasLeftBehind)
        return;
    if (action == RoomAction::CreateRoom)
        logRoom("创建房间卖家新房间");
    confService().stopSendMediaType(MTC_CONF_MEDIA_ALL);
    end(action);
}

void BuyerRoomService::startTimeForOffline() {
    _offlineDuration = _elsewhereDuration = 0;
    onOfflineSig.subscribe(visitBag(), [this] { checkOrderState(); });
    timerSignal().subscribe(visitBag(), [this] {
        ++_offlineDuration;
        logRoom("卖家socket掉线累计时长 %1", QString::number(_offlineDuration));
        checkThatHostIsHere();
        if (_offlineDuration % 60 == 0)
            onOfflineSig.send(_offlineDuration);
    });
}

// The host's word of the end is lost when our socket is down.
void BuyerRoomService::checkOrderState() {
    if (!ModelCenter::sharedCenter().loginUser() || !_orderCheck.isDisposed())
        return;
    _orderCheck = duringVisit(Order::getOrderStateWithId(orderId())).listen([this](const QJsonValue& order) {
        if (numberOf(order["status"]).toBool())
            onEnd(RoomAction::Stop);
        else if (std::max(_offlineDuration, pauseDuration()) >= Schedule::LongestPause)
            checkPause();
    });
}

// A host whose app has died can't say that the pause has lasted too long, nor come back after it.
void BuyerRoomService::checkPause() {
    Room::roomInfo(orderId()).subscribe(visitBag(), [this](const Ref<Room>& present) {
        if (present->timeInfo() && present->timeInfo()->isPausedTooLong())
            onEnd(RoomAction::Timeout);
    });
}

// The word of a new conference is said once. It is lost when our socket is down, and never said by a host whose entry
// failed after the conference was recorded. The guest would pay for a room in which nobody is seen or heard.
void BuyerRoomService::checkThatHostIsHere() {
    if (member(room()->user()->userId())->confInfo)
        _elsewhereDuration = 0;
    else if (_offlineDuration <= FreshTickSeconds && ++_elsewhereDuration == LongestElsewhereSeconds)
        onEnd(RoomAction::CreateRoom);
}

} // namespace mirovo
