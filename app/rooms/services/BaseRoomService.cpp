#include "app/rooms/services/BaseRoomService.h"

#include "app/base/Combine.h"
#include "app/base/Mapper.h"
#include "app/data/ModelCenter.h"
#include "app/data/Schedule.h"
#include "app/data/User.h"
#include "app/rooms/FirstWithin.h"
#include "app/rooms/RoomLog.h"
#include "app/rooms/conference/DeviceManager.h"
#include "app/rooms/model/RoomErrors.h"

namespace mirovo {

namespace {

constexpr auto LongestClockSilence = 3s;
/// Of a member. Each is told what the member is, and anybody may log in under their name.
constexpr qsizetype MostConnections = 4;
/// The cloud may never answer, and the user can't leave a room that is still being entered.
constexpr auto LongestEntry = 1min;

Signal<Unit> renewStackLogin() {
    const Ref<User> user = ModelCenter::sharedCenter().loginUser();
    if (!user)
        return Signal<Unit>::empty();
    return user->userInfo().flatMap([user] {
        return ModelCenter::sharedCenter().loginUser() == user
                   ? ConferenceService::loginWithUsername(user->orlithId(), user->orlithPassword())
                   : Signal<Unit>::empty();
    });
}

Ref<RoomMember> memberFrom(const User& user) {
    return std::make_shared<RoomMember>(user.accountId(), user.name(), user.avatar());
}

} // namespace

/// All that runs while the user is in the room, or on the way in.
struct BaseRoomService::Visit {
    Visit(const Ref<Room>& room, const QString& orderId, const QString& userId, XKSocketManager& manager)
        : room(room), confService(userId), socket(manager, room->timeInfo()->scheduleId(), userId),
          latecomers(orderId) {}

    const Ref<Room> room;
    ConferenceService confService;
    RoomSocket socket;
    Latecomers latecomers;
    bool hasEntered = false;
    /// The user has read that the meeting ends soon.
    bool isEndAnnounced = false;
    DisposeBag bag;
};

BaseRoomService::BaseRoomService(QString orderId, XKSocketManager& socketManager)
    : _orderId(std::move(orderId)), _socketManager(socketManager) {}

BaseRoomService::~BaseRoomService() {
    endVisit();
}

Ref<Room> BaseRoomService::room() const {
    return _visit && _visit->hasEntered ? _visit->room : nullptr;
}

qint64 BaseRoomService::bookedSeconds() const {
    return room()->timeInfo()->bookedSeconds();
}

Ref<RoomMember> BaseRoomService::member(const QString& userId) const {
    const auto found = std::ranges::find(_members, userId, &RoomMember::userId);
    return found == _members.end() ? nullptr : *found;
}

ConferenceService& BaseRoomService::confService() const {
    return _visit->confService;
}

DisposeBag& BaseRoomService::visitBag() const {
    return _visit->bag;
}

bool BaseRoomService::isHost(const QString& userId) const {
    return userId == _visit->room->user()->accountId();
}

// The way in and out

Signal<Unit> BaseRoomService::enterRoom(const Ref<Room>& room) {
    reset();
    const Ref<User>& user = ModelCenter::sharedCenter().loginUser();
    if (!user || !room->timeInfo() || !room->user())
        return Signal<Unit>::fail(Error::serverFault());
    _userId = user->accountId();
    _visit = std::make_unique<Visit>(room, _orderId, _userId, _socketManager);
    _visitEnded = std::make_shared<Subject<>>();

    const Signal<Unit> steps =
        joinConference().flatMap([this] { return loginSocket(); }).map([this](const QJsonArray& clientList) {
            _visit->hasEntered = true;
            prepareMembers();
            prepareConferenceMembers();
            prepareRoom();
            prepareSocketMembers(clientList);
            return Unit();
        });
    const auto giveUp = resetOfThisVisit();
    return duringVisit(firstWithin(LongestEntry, steps, roomError::JoinFailed)).onEmpty(giveUp).onError(giveUp);
}

Signal<Unit> BaseRoomService::joinConference() {
    const auto find = Signal<QString>::defer([this] { return findConference(_visit->room); });
    const auto join = find.flatMap(
        [this](const QString& uri) { return confService().joinConference(uri, _visit->room->password()).toUnit(); });
    return join.catchError([this, join](const Error& error) {
        const auto failed = Signal<Unit>::fail(error);
        if (!roomError::isOfEntering(error) || ConferenceService::isLoggedIn())
            return failed;
        // The stack's login may have failed, or been ended by another phone, long ago.
        return confService()
            .withinLoginTime(renewStackLogin(), error)
            .catchError([failed] { return failed; })
            .flatMap([join] { return join; });
    });
}

Signal<QJsonArray> BaseRoomService::loginSocket() {
    const auto conferenceLost =
        confService().onDidLeaveConfSig().flatMap([] { return Signal<QJsonArray>::fail(roomError::JoinFailed); });
    return merge(_visit->socket.loginSocket(), conferenceLost).first();
}

Signal<Unit> BaseRoomService::exitRoom() {
    const auto leave = Signal<int>::defer([this] {
        // Without a network the answer takes half a minute, in which nobody is to be seen or heard, nor time counted.
        stopTimer();
        confService().closeDevice();
        return confService().leaveConference();
    });
    return duringVisit(leave)
        .flatMap([] { return Signal<Unit>::empty(); })
        .onError([] { logRoom("离开房间失败"); })
        .onEmpty([] { logRoom("离开房间成功"); })
        .finally(resetOfThisVisit());
}

void BaseRoomService::end(RoomAction reason, const QString& notice) {
    stopTimer();
    confService().stopSendMediaType(MTC_CONF_MEDIA_ALL);
    confService().closeDevice();
    _endNotice = notice;
    ending = reason;
}

Signal<QString> BaseRoomService::endNotice() const {
    return ending.signal()
        .filter([](RoomAction reason) { return reason == RoomAction::Stop || reason == RoomAction::Timeout; })
        .map([this](RoomAction reason) {
            const QString usual =
                reason == RoomAction::Stop ? "交流已结束，感谢您的参与" : "交流暂停超过15分钟，交流结束";
            return _endNotice.isEmpty() ? usual : _endNotice;
        });
}

Signal<QString> BaseRoomService::lossNotice() const {
    const auto isMove = [](RoomAction reason) { return reason == RoomAction::CreateRoom; };
    return merge(onDidLeaveErrorSig.map([] { return QString("网络异常，请重新进入聊天室～"); }),
                 ending.signal().filter(isMove).map([] { return QString("Tavren网络不稳定，请重新进入聊天室～"); }));
}

// The devices tell nobody when they come or go.
Signal<QString> BaseRoomService::statusNotice() const {
    const auto look = [self = weak_from_this()] {
        const auto service = self.lock();
        return service ? service->status() : QString();
    };
    return MainQueue::interval(1s).startWith(0).map(look).distinct();
}

QString BaseRoomService::status() const {
    if (!isInMeeting())
        return {};
    const DeviceManager& devices = DeviceManager::sharedInstance();
    const uint32_t sent = confService().sendingMediaType();
    const bool isHeard = (sent & MTC_CONF_MEDIA_AUDIO) && !devices.isMicrophoneMissing();
    const bool isSeen = (sent & MTC_CONF_MEDIA_VIDEO) && devices.isCameraOpen();
    if (isHeard || isSeen)
        return isHeard && isSeen ? "音视频已开" : isHeard ? "麦克风已开" : "摄像头已开";
    return state() == RoomState::Paused ? "已暂停" : "";
}

std::function<void()> BaseRoomService::resetOfThisVisit() {
    return [self = weak_from_this(), visit = std::weak_ptr(_visitEnded)] {
        if (const auto service = self.lock(); service && service->_visitEnded == visit.lock())
            service->reset();
    };
}

void BaseRoomService::reset() {
    endVisit();
    state = RoomState::Idle;
}

void BaseRoomService::endVisit() {
    // Whoever hears of the end finds the devices off, and may begin another visit.
    const auto ended = std::exchange(_visitEnded, nullptr);
    _visit.reset();
    // Only now, since the visit's listeners follow `isClockSilent`, and the derived service may be gone already.
    stopTimer();
    if (ended)
        ended->send();
}

bool BaseRoomService::switchCamera() {
    return room() && confService().switchCamera();
}

// Members

void BaseRoomService::prepareMembers() {
    Refs<User> users = room()->buyer();
    users.push_back(room()->user());
    _members.clear();
    for (const Ref<User>& user : users) {
        std::erase(_members, member(user->accountId()));
        _members.push_back(memberFrom(*user));
    }
}

void BaseRoomService::prepareSocketMembers(const QJsonArray& clientList) {
    for (const Ref<RoomMember>& each : _members)
        each->socketIds.clear();
    for (const QJsonValue& client : clientList)
        onSocketMember(textOf(client["client_name"]), textOf(client["client_id"]));
}

void BaseRoomService::onSocketMember(const QString& userId, const QString& socketId) {
    const Ref<RoomMember> known = member(userId);
    if (!known)
        return _visit->latecomers.onLogin(userId, socketId);
    known->socketIds.removeAll(socketId);
    known->socketIds << socketId;
    if (known->socketIds.size() > MostConnections)
        known->socketIds.removeAt(1); // The first was there before a flood of logins.
    tellHowThingsStand(known);
}

void BaseRoomService::onLatecomer(const Latecomers::Guest& guest) {
    const QString userId = guest.user->accountId();
    const bool isNew = !member(userId);
    if (isNew) // The host stays the last.
        _members.insert(_members.end() - 1, memberFrom(*guest.user));
    const Refs<ConfMember> participants = confService().members();
    const auto found = std::ranges::find(participants, userId, &ConfMember::username);
    if (isNew && found != participants.end())
        onConferenceMember(*found);
    onSocketMember(userId, guest.socketId);
}

void BaseRoomService::prepareConferenceMembers() {
    for (const Ref<ConfMember>& participant : confService().members()) {
        if (const Ref<RoomMember> found = member(participant->username))
            found->confInfo = participant;
    }
}

void BaseRoomService::prepareRoom() {
    ending = RoomAction::None;
    socketListener();
    confListener();
    for (const Ref<RoomMember>& each : _members)
        forwardMember(*each);

    const Schedule& slot = *room()->timeInfo();
    serviceDuration = slot.actionDuration().toInt64();
    pauseDuration = room()->pausedSeconds();
    if (slot.isPaused()) {
        startTimerForPause();
        state = RoomState::Paused;
        confService().stopSendMediaType(MTC_CONF_MEDIA_ALL);
    } else if (serviceDuration() > 0) {
        state = RoomState::Serving;
        expectTick();
    }
}

void BaseRoomService::forwardMember(const RoomMember& member) {
    if (member.confInfo && member.userId != _userId)
        confService().startForward(*member.confInfo, forwardedMediaOf(member));
}

void BaseRoomService::onConferenceMember(const Ref<ConfMember>& participant) {
    if (const Ref<RoomMember> joining = member(participant->username)) {
        // Whoever comes with another phone, or after a crash, may not have been reported as gone.
        if (joining->confInfo)
            onConferenceLeave(joining);
        onMemberWillJoinSig.send(joining);
        joining->confInfo = participant;
        forwardMember(*joining);
        onMemberDidJoinSig.send(joining);
    }
}

void BaseRoomService::onConferenceLeave(const Ref<RoomMember>& leaving) {
    onMemberWillLeaveSig.send(leaving);
    leaving->confInfo = nullptr;
    leaving->speakState = SpeakState::None;
    onMemberDidLeaveSig.send(leaving);
}

void BaseRoomService::confListener() {
    confService().onMemberJoinConfSig().subscribe(
        visitBag(), [this](const Ref<ConfMember>& participant) { onConferenceMember(participant); });
    confService().onMemberLeaveConfSig().subscribe(visitBag(), [this](const Ref<ConfMember>& participant) {
        if (const Ref<RoomMember> leaving = member(participant->username))
            onConferenceLeave(leaving);
    });
    confService().onDidLeaveConfSig().subscribe(visitBag(), [this](int reason) {
        if (reason == MTC_CONF_REASON_LEFT)
            return;
        const auto self = shared_from_this();
        reset();
        onDidLeaveErrorSig.send(reason);
    });
}

// Messages

void BaseRoomService::socketListener() {
    _visit->socket.onClientList().subscribe(visitBag(), [this](const QJsonArray& list) {
        prepareSocketMembers(list);
        onSocketIsBackSig.send();
    });
    _visit->socket.onRoomMessage().subscribe(visitBag(), [this](const Ref<RoomMessage>& message) { receive(message); });
    _visit->latecomers.guests().subscribe(visitBag(), [this](const Latecomers::Guest& guest) { onLatecomer(guest); });
}

void BaseRoomService::receive(const Ref<RoomMessage>& message) {
    const Ref<RoomMember> sender = member(message->fromSocketName);
    if (message->type == "login")
        onSocketMember(message->fromSocketName, message->fromSocketId);
    else if (message->type == "logout" && sender)
        sender->socketIds.removeAll(message->fromSocketId);
    if (message->isHostAction() && !isHost(message->fromSocketName))
        return;
    if (handleMessage(*message))
        onReceiveMessageSig.send(message);
}

bool BaseRoomService::handleMessage(const RoomMessage& message) {
    static const std::map<RoomAction, SpeakState> speakStates{{RoomAction::RequestSpeak, SpeakState::Requested},
                                                              {RoomAction::Speaking, SpeakState::Speaking},
                                                              {RoomAction::EndSpeak, SpeakState::None}};
    const Ref<RoomMember> sender = member(message.fromSocketName);
    if (const auto said = speakStates.find(message.action()); sender && said != speakStates.end()) {
        // What is said to one member only may be known there.
        const bool isNew = message.toSocketId == "all" || sender->speakState() != said->second;
        sender->speakExpiry.dispose();
        sender->speakState = said->second;
        return isNew;
    }
    if (message.action() == RoomAction::Pause)
        return state() != RoomState::Paused;
    if (message.action() == RoomAction::StopSoon)
        return !std::exchange(_visit->isEndAnnounced, true);
    return message.action() != RoomAction::Duration;
}

BaseRoomService::Echo BaseRoomService::sayToAll(RoomAction action, qint64 content) {
    return room() ? duringVisit(_visit->socket.sayToAll(action, content)) : Echo::empty();
}

BaseRoomService::Echo BaseRoomService::sayTo(const Ref<RoomMember>& member, RoomAction action, qint64 content) {
    Echo echo = Echo::empty();
    if (room() && member) {
        for (const QString& socketId : member->socketIds)
            echo = duringVisit(_visit->socket.sayTo(socketId, action, content));
    }
    return echo;
}

// The clock

Signal<Unit> BaseRoomService::timerSignal(MainQueue::Duration longestGap) {
    return Signal<Unit>([longestGap](const Sink<Unit>& sink) {
        const auto sendWhatIsDue = [sink, longestGap, counted = MainQueue::steadyNow()]() mutable {
            if (MainQueue::steadyNow() - counted > longestGap)
                counted = MainQueue::steadyNow() - 1s;
            for (; counted + 1s <= MainQueue::steadyNow(); counted += 1s)
                sink.send({});
        };
        sink.keep(MainQueue::every(1s, sendWhatIsDue));
    });
}

void BaseRoomService::startTimer(const Signal<Unit>& ticks, std::function<void()> onTick) {
    stopTimer();
    _timer = ticks.listen(std::move(onTick));
}

void BaseRoomService::stopTimer() {
    _timer.dispose();
    _silence.dispose();
    isClockSilent = false;
}

void BaseRoomService::expectTick() {
    _silence = MainQueue::after(LongestClockSilence, [this] { isClockSilent = true; });
}

void BaseRoomService::startTimerForPause() {
    startTimer(timerSignal(), [this] {
        pauseDuration = pauseDuration() + 1;
        logRoom("已暂停 %1", QString::number(pauseDuration()));
        onPauseTick();
    });
}

} // namespace mirovo
