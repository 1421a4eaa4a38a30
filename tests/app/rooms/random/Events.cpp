#include "app/data/ServiceClock.h"
#include "tests/app/rooms/random/RandomMeeting.h"
#include "tests/app/support/Await.h"

namespace mirovo {

namespace {

constexpr auto ChangePath = "api/video/change";

} // namespace

void RandomMeeting::makeEvents() {
    const auto add = [this](int weight, std::function<bool(const Phone&)> canHappen,
                            std::function<void(Phone&)> happens) {
        _events.push_back({weight, std::move(canHappen), std::move(happens)});
    };
    const auto isIn = [](const Phone& phone) { return phone.isInRoom(); };
    const auto isOut = [](const Phone& phone) { return !phone.isInRoom() && !phone.isEntering; };
    const auto isHosting = [this](const Phone& phone) { return isHost(phone) && phone.isInMeeting(); };
    const auto isInGroup = [this](const Phone& phone) { return !_isForTwo && !isHost(phone) && phone.isInMeeting(); };
    /// The host's screen has an avatar of that guest.
    const auto isShown = [this](const Phone& phone) {
        return !_isForTwo && !isHost(phone) && hostPhone().isInMeeting() && host().member(phone.userId)->confInfo;
    };

    add(12, isOut, [this](Phone& phone) { enter(phone); });
    add(1, isIn, [this](Phone& phone) {
        note(phone.name + " leaves");
        leave(phone);
    });
    add(
        8, [](const Phone& phone) { return phone.isInRoom() && !phone.isInMeeting(); },
        [this](Phone& phone) {
            note(phone.name + " has read why it is over, and leaves");
            leave(phone);
        });
    add(2, isIn, [this](Phone& phone) {
        const int silence = _dice.between(1, 50), delay = _dice.between(0, 20);
        note(QString("%1's app dies; the conference notices after %2 s, the socket's server after %3 s")
                 .arg(phone.name)
                 .arg(silence)
                 .arg(delay));
        _network.drop(phone.userId, std::chrono::seconds(delay));
        if (_conference.members.contains(phone.userId)) {
            _conference.lose(phone.userId);
            later(silence, [this, &phone, id = _conference.members[phone.userId].id] {
                if (const auto found = _conference.members.find(phone.userId);
                    found != _conference.members.end() && found->second.id == id)
                    _conference.remove(phone.userId);
            });
        }
        discard(phone);
        if (_dice.oneIn(2))
            enter(phone);
    });
    add(1, isIn, [this](Phone& phone) {
        note(phone.name + " loses the conference");
        _conference.remove(phone.userId, MTC_CONF_REASON_OFFLINE);
    });
    add(1, isIn, [this](Phone& phone) { changePhone(phone); });
    add(
        2, [=, this](const Phone& phone) { return isHosting(phone) && host().state() != RoomState::Idle; },
        [this](Phone& phone) {
            const bool isPaused = host().state() == RoomState::Paused;
            const int time = _dice.between(1, 9);
            note(QString("the host %1 the meeting on a phone whose network is slow")
                     .arg(isPaused ? "resumes" : "pauses"));
            changePhone(phone);
            later(time, [this, isPaused, room = record()] { reportLate(room, isPaused); });
        });
    add(
        2, [=, this](const Phone& phone) { return isHost(phone) && isOut(phone); },
        [this](Phone& phone) {
            note("the cloud doesn't find the conference, so the host makes another");
            _conference.failingQueries = 2;
            enter(phone);
            _conference.failingQueries = 0;
        });
    add(1, isHosting, [this](Phone&) {
        const int time = _dice.between(2, 300);
        note(QString("all programs stand still for %1 s").arg(time));
        _api.advance(std::chrono::seconds(time));
        _clock.stall(std::chrono::seconds(time));
        _time += time;
    });

    add(8, isHosting, [this](Phone&) { useClock(); });
    add(1, isHosting, [this](Phone&) {
        _api.misbehave(ChangePath, peers::Fault::cut().once());
        useClock(", but the service isn't reached");
    });
    add(
        1, [=, this](const Phone& phone) { return isHosting(phone) && host().state() != RoomState::Idle; },
        [this](Phone&) {
            const QDateTime now = ServiceClock::now();
            const bool isPaused = host().state() == RoomState::Paused;
            const Ref<Room> room = record();
            support::await(
                room->timeInfo()->updateTimePauseTime({}, isPaused ? QDateTime() : now, isPaused ? now : QDateTime()));
            const int time = _dice.between(1, 9);
            _api.misbehave(ChangePath, peers::Fault::cut());
            useClock(QString(", but the service's answers are lost for %1 s").arg(time));
            later(time, [this] { releaseAnswer(); });
        });
    add(
        2,
        [=, this](const Phone& phone) {
            return isHosting(phone) && host().state() != RoomState::Idle && !_hasHeldAnswer;
        },
        [this](Phone&) {
            const int time = _dice.between(1, 9);
            const auto changes = [this] { return _api.requests(ChangePath).size(); };
            const std::size_t before = changes();
            _api.misbehave(ChangePath, peers::Fault::hold().once());
            _hasHeldAnswer = true;
            useClock(QString(", and the service's answer is %1 s late").arg(time));
            // Another question could overtake this one and be held in its place.
            EXPECT_TRUE(support::runUntil([&] { return changes() > before; }));
            later(time, [this] { releaseAnswer(); });
        });
    add(
        1, [=, this](const Phone& phone) { return isHosting(phone) && host().state() == RoomState::Paused; },
        [this](Phone&) {
            note("15 minutes pass");
            pass(900);
        });
    add(1, isHosting, [this](Phone&) {
        note("the host ends the meeting");
        host().endMeeting();
    });

    add(4, isShown, [this](Phone& phone) {
        const Ref<RoomMember> guest = host().member(phone.userId);
        const bool isSpeaking = guest->speakState() == SpeakState::Speaking;
        note(QString("the host %1 %2").arg(isSpeaking ? "takes the floor from" : "gives the floor to", phone.name));
        (void)(isSpeaking ? host().rejectSpeakFor(guest) : host().agreeSpeakFor(guest));
    });
    add(
        3,
        [=, this](const Phone& phone) {
            return isShown(phone) && host().watchedGuest() != host().member(phone.userId);
        },
        [this](Phone& phone) {
            note("the host watches " + phone.name);
            (void)host().enableVideoFor(host().member(phone.userId));
        });
    add(
        4, [=, this](const Phone& phone) { return isHosting(phone) && host().watchedGuest(); },
        [this](Phone&) {
            note("the host closes the view");
            (void)host().disableVideoFor(host().watchedGuest());
        });
    add(4, isInGroup, [this](Phone& phone) {
        const SpeakState state = phone.service->myself()->speakState();
        if (state == SpeakState::Requested)
            return;
        note(phone.name + (state == SpeakState::Speaking ? " gives the floor back" : " asks to speak"));
        phone.askedAt = _time;
        (void)(state == SpeakState::Speaking ? guestOn(phone).endSpeak() : guestOn(phone).requestSpeak());
    });

    add(3, isIn, [this](Phone& phone) {
        const int time = _dice.between(1, 9);
        note(QString("%1's messages are %2 s late").arg(phone.name).arg(time));
        _network.setReach(phone.userId, RoomNetwork::Reach::Late);
        later(time, [this, &phone] { _network.setReach(phone.userId, RoomNetwork::Reach::Good); });
    });
    add(1, isIn, [this](Phone& phone) {
        const int time = _dice.between(1, 20);
        note(QString("%1 hears everything twice for %2 s").arg(phone.name).arg(time));
        _network.setTwofold(phone.userId, true);
        later(time, [this, &phone] { _network.setTwofold(phone.userId, false); });
    });
    add(4, isIn, [this](Phone& phone) {
        const int outage = _dice.oneIn(2) ? 0 : _dice.between(1, 30), delay = _dice.oneIn(2) ? 0 : _dice.between(1, 20);
        note(QString("%1's socket drops for %2 s; the server notices after %3 s")
                 .arg(phone.name)
                 .arg(outage)
                 .arg(delay));
        _network.drop(phone.userId, std::chrono::seconds(delay));
        if (outage == 0)
            return;
        _network.setReach(phone.userId, RoomNetwork::Reach::None);
        later(outage, [this, &phone] { _network.setReach(phone.userId, RoomNetwork::Reach::Good); });
    });
}

} // namespace mirovo
