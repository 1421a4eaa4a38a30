#include "tests/app/rooms/random/RandomMeeting.h"

#include "app/base/HttpClient.h"
#include "app/data/ModelCenter.h"
#include "app/data/ServiceClock.h"
#include "app/shell/meeting/CurrentMeeting.h"
#include "app/shell/meeting/MeetingEnds.h"
#include "rtc/src/toolbox/Setting.h"
#include "tests/app/support/Await.h"
#include "tests/app/support/driver/StandInScreen.h"

#include <QAbstractEventDispatcher>
#include <QCoreApplication>
#include <QThread>

namespace mirovo {

using peers::sample::Host;
using peers::sample::MeetingOrderId;
using peers::sample::MeetingSlotId;

RandomMeeting::RandomMeeting(unsigned seed) : _dice(seed), _isForTwo(_dice.oneIn(2)) {
    for (const char* device : {"media.microphone", "media.speaker", "media.camera"})
        rtc::setSetting(device, "none");
    const auto addPhone = [this](const QString& name, const Ref<User>& user) {
        _phones.push_back(std::make_unique<Phone>(name, user));
    };
    addPhone("the host", _api.actAs(Host));
    const Refs<User> guests = record()->buyer();
    for (const Ref<User>& guest : guests)
        addPhone("guest " + QString::number(_phones.size()), guest);
    if (_isForTwo)
        _phones.resize(2);
    _window.setRootViewController(loadFromNibFile<StandInScreen>("Home"));
    makeEvents();
}

RandomMeeting::~RandomMeeting() {
    for (const auto& phone : _phones)
        discard(*phone);
    MeetingEnds::shared().withdraw(MeetingSlotId);
    settle();
}

std::optional<QString> RandomMeeting::run() {
    const int served = _dice.oneIn(4) ? _dice.between(1400, 1790) : 0;
    note(QString("%1, of which %2 s have passed").arg(_isForTwo ? "a meeting for two" : "a group").arg(served));
    if (const Ref<Room> room = record(); served > 0)
        support::await(room->timeInfo()->updateTimePauseTime(served, {}, {}));
    for (const auto& phone : _phones)
        enter(*phone);
    for (int round = _dice.between(1, 3); round > 0 && _faults.isEmpty(); --round) {
        for (int count = _dice.between(3, 15); count > 0; --count) {
            happen();
            pass(_dice.oneIn(3) ? 0 : _dice.oneIn(5) ? _dice.between(5, 40) : _dice.between(1, 4));
        }
        rest();
        check();
    }
    if (_faults.isEmpty())
        checkRecord();
    return _faults.isEmpty() ? std::nullopt : std::optional(_journal.join('\n') + "\n\n" + _faults.join('\n'));
}

void RandomMeeting::note(const QString& text) {
    _journal << QString("%1 s  %2").arg(_time, 5).arg(text);
    if (qEnvironmentVariableIsSet("MIROVO_MEETING_SEED"))
        std::fprintf(stderr, "%s\n", qUtf8Printable(_journal.last()));
}

// Time

void RandomMeeting::settle() {
    QAbstractEventDispatcher* const loop = QAbstractEventDispatcher::instance();
    for (bool isBusy = true; isBusy;) {
        isBusy = requestsInFlight() > int(_hasHeldAnswer);
        if (isBusy)
            QThread::usleep(50);
        while (loop->processEvents(QEventLoop::AllEvents))
            isBusy = true;
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

void RandomMeeting::releaseAnswer() {
    _hasHeldAnswer = false;
    _api.behave();
}

/// A phone that is left has got its answer. Otherwise the service could act on the question when the next one is in.
void RandomMeeting::awaitAnswer() {
    releaseAnswer();
    settle();
}

void RandomMeeting::pass(int seconds) {
    for (; seconds > 0; --seconds, ++_time) {
        _api.advance(1s);
        _clock.advance(1s);
        settle();
    }
}

void RandomMeeting::later(int seconds, const std::function<void()>& task) {
    MainQueue::after(_mends, std::chrono::seconds(seconds), task);
}

void RandomMeeting::happen() {
    std::vector<std::pair<const Event*, Phone*>> choices;
    std::vector<double> weights;
    for (const Event& event : _events) {
        for (const auto& phone : _phones) {
            if (event.canHappen(*phone)) {
                choices.emplace_back(&event, phone.get());
                weights.push_back(event.weight);
            }
        }
    }
    if (choices.empty())
        return;
    const auto [event, phone] = choices[_dice.weighted(weights)];
    event->happens(*phone);
    settle();
}

// People and their phones

Ref<Room> RandomMeeting::record() {
    const auto answer = support::await(Room::roomInfo(MeetingOrderId));
    return answer.values.empty() ? nullptr : answer.values.front();
}

void RandomMeeting::enter(Phone& phone) {
    if (isHost(phone))
        awaitAnswer();
    note(phone.name + " enters");
    const Ref<Room> room = record();
    if (!room || room->pausedSeconds() >= Schedule::LongestPause)
        return note("but it is over");
    if (_isForTwo) {
        room->type = 1;
        room->buyer = {room->buyer().front()};
    }
    Refs<User> people = room->buyer();
    people.push_back(room->user());
    // A service may give their ids under either key.
    for (const Ref<User>& person : people)
        if (!person->userId().isEmpty() && !person->toUserId().isEmpty())
            (_dice.oneIn(2) ? person->userId : person->toUserId) = QString();
    discard(phone);
    phone.connection = std::make_unique<XKSocketManager>();
    if (isHost(phone))
        phone.service = std::make_shared<SellerRoomService>(MeetingOrderId, *phone.connection);
    else
        phone.service =
            std::make_shared<BuyerRoomService>(BuyerRoomService::Options{_isForTwo, MeetingOrderId}, *phone.connection);
    phone.isEntering = true;
    const auto isIn = [this, &phone, room] {
        note(phone.name + " is in");
        attachScreen(phone, room);
    };
    const auto isRefused = [this, &phone](const Error& error) {
        note(phone.name + " doesn't get in: " + error.domain);
        phone.isEntering = false;
    };
    // The process has one login. It is the host's but for this moment, which decides who joins the conference.
    ModelCenter::sharedCenter().setLoginUser(phone.user);
    phone.service->enterRoom(room).subscribe(phone.bag, isIn, isRefused);
    ModelCenter::sharedCenter().setLoginUser(hostPhone().user);
    settle();
}

// There is one current meeting to a process, but a screen that has found its service there doesn't need it any more.
void RandomMeeting::attachScreen(Phone& phone, const Ref<Room>& room) {
    phone.isEntering = false;
    phone.warnings = 0;
    phone.service->onReceiveMessageSig.subscribe(phone.bag, [&phone](const Ref<RoomMessage>& message) {
        phone.warnings += message->action() == RoomAction::StopSoon;
    });
    const route::Meeting meeting{Host.id, MeetingOrderId, MeetingSlotId, room};
    CurrentMeeting::shared().enter(meeting, isHost(phone) ? RoomService::Role::Seller : RoomService::Role::Buyer,
                                   phone.service);
    phone.screen = roomScreenFor(meeting, isHost(phone));
    phone.screen->view();
    CurrentMeeting::shared().drop();
}

void RandomMeeting::leave(Phone& phone) {
    phone.screen.reset();
    support::await(phone.service->exitRoom());
    discard(phone);
}

void RandomMeeting::changePhone(Phone& phone) {
    note(phone.name + " goes on with another phone");
    const auto first = std::make_shared<Phone>(phone.name, phone.user);
    std::swap(first->connection, phone.connection);
    std::swap(first->service, phone.service);
    std::swap(first->screen, phone.screen);
    _conference.lose(phone.userId);
    enter(phone);
    later(_dice.between(1, 9), [first] { first->screen.reset(); });
}

void RandomMeeting::discard(Phone& phone) {
    if (isHost(phone))
        awaitAnswer();
    phone.isEntering = phone.isNoticed = false;
    phone.bag.clear();
    phone.screen.reset();
    phone.service.reset();
    phone.connection.reset();
}

void RandomMeeting::useClock(const QString& trouble) {
    const RoomState state = host().state();
    const char* const verb = state == RoomState::Idle ? "starts" : state == RoomState::Paused ? "resumes" : "pauses";
    note(QString("the host %1 the meeting%2").arg(verb, trouble));
    const auto transition = state == RoomState::Idle     ? host().start()
                            : state == RoomState::Paused ? host().resume()
                                                         : host().pause();
    transition.subscribe(
        hostPhone().bag, [this] { note("the clock has changed"); },
        [this](const Error& error) { note("the clock stays as it was: " + error.domain); });
}

void RandomMeeting::reportLate(const Ref<Room>& room, bool isResumed) {
    // Before the clock has run nobody looks at the record.
    if (!room || hostPhone().isEntering || (hostPhone().isInRoom() && host().state() == RoomState::Idle))
        return;
    note(QString("the service learns that the meeting is %1").arg(isResumed ? "resumed" : "paused"));
    const QDateTime now = ServiceClock::now();
    room->timeInfo()->updateTimePauseTime({}, isResumed ? QDateTime() : now, isResumed ? now : QDateTime()).start();
}

} // namespace mirovo
