#pragma once

#include "app/rooms/services/BuyerRoomService.h"
#include "app/rooms/services/SellerRoomService.h"
#include "app/ui/screens/Window.h"
#include "tests/app/monkey/Dice.h"
#include "tests/app/rooms/random/RoomNetwork.h"
#include "tests/app/rooms/support/FakeConference.h"
#include "tests/app/support/service/LoopbackService.h"

namespace mirovo {

/// A meeting of a host and two guests, or one, in which chance decides what happens, to whom, and when. The services
/// and screens are the app's own. Now and then it is left in peace, and then everybody must see, hear and read what is
/// so.
class RandomMeeting {
public:
    explicit RandomMeeting(unsigned seed);
    ~RandomMeeting();

    /// Sends all that has happened, and what was wrong in the end; nothing when all was well.
    std::optional<QString> run();

private:
    /// What one person has in hand. Without a service they are out of the room.
    struct Phone {
        Phone(QString name, const Ref<User>& user) : userId(user->accountId()), name(std::move(name)), user(user) {}

        const QString userId;
        const QString name;
        const Ref<User> user;
        std::unique_ptr<XKSocketManager> connection;
        std::shared_ptr<BaseRoomService> service;
        ScreenPtr screen;
        bool isEntering = false;
        /// They have said that they speak or ask to. A guest can't always know whether that was to the host's present
        /// app.
        bool isNoticed = false;
        /// When they last asked to speak.
        int askedAt = 0;
        /// How often they have read that the meeting ends soon.
        int warnings = 0;
        DisposeBag bag;

        bool isInRoom() const { return service && service->room(); }
        bool isInMeeting() const { return service && service->isInMeeting(); }
    };
    struct Event {
        int weight;
        std::function<bool(const Phone&)> canHappen;
        std::function<void(Phone&)> happens;
    };

    // People and their phones
    void enter(Phone& phone);
    void attachScreen(Phone& phone, const Ref<Room>& room);
    void leave(Phone& phone);
    void changePhone(Phone& phone);
    /// Nobody is told.
    void discard(Phone& phone);
    void useClock(const QString& trouble = {});
    /// What the host has said on the phone before reaches the service only now.
    void reportLate(const Ref<Room>& room, bool isResumed);
    bool isHost(const Phone& phone) const { return &phone == _phones.front().get(); }
    Phone& hostPhone() const { return *_phones.front(); }
    Phone& phoneOf(const QString& userId) const {
        return **std::ranges::find(_phones, userId, [](const auto& phone) { return phone->userId; });
    }
    SellerRoomService& host() const { return static_cast<SellerRoomService&>(*hostPhone().service); }
    static BuyerRoomService& guestOn(const Phone& phone) { return static_cast<BuyerRoomService&>(*phone.service); }

    // What happens
    void makeEvents();
    void happen();
    void later(int seconds, const std::function<void()>& task);
    void pass(int seconds);
    void settle();
    void releaseAnswer();
    void awaitAnswer();
    Ref<Room> record();
    void note(const QString& text);

    // What must hold
    /// In one conference.
    bool isWithHost(const Phone& phone);
    void rest();
    void check();
    void checkWord(const QString& from, const QString& to, RoomAction word);
    void checkMembers(const Phone& phone);
    void checkGuest(const Phone& phone);
    void checkRecord();
    void expect(bool holds, const QString& fault);
    void expectSending(const Phone& phone, uint32_t media);
    /// Empty when the label doesn't show.
    void expectText(const Phone& phone, const char* labelName, const QString& text);

    monkey::Dice _dice;
    const bool _isForTwo;
    TestClock _clock;
    int _time = 0;
    /// The service keeps one back, which nobody is to wait for.
    bool _hasHeldAnswer = false;
    support::LoopbackService _api;
    RoomNetwork _network{std::bind_front(&RandomMeeting::checkWord, this)};
    FakeConference _conference;
    Window _window;
    std::vector<std::unique_ptr<Phone>> _phones;
    std::vector<Event> _events;
    /// Ends what is wrong for a while.
    DisposeBag _mends;
    QStringList _journal;
    QStringList _faults;
};

} // namespace mirovo
