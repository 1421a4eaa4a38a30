#pragma once

#include "peers/member/process/MemberProcess.h"
#include "tests/app/monkey/Dice.h"
#include "tests/app/monkey/World.h"
#include "tests/app/rooms/support/SocketPeer.h"
#include "tests/support/TempDir.h"

namespace mirovo::monkey {

/// The other person in whichever meeting the app's user last asked for: its host, or for a host its first guest.
/// A headless member sends sound and picture, and a connection to the room socket says what that role can say.
class Counterpart {
public:
    Counterpart(World& world, Dice& dice) : _world(world), _dice(dice) {}

    /// Goes to the meeting that the app has asked for since the last call, if any. A host opens it only then, so a
    /// guest's first try finds nobody there.
    void follow();
    /// Says or does something; nothing while it is in no meeting.
    void act();
    /// Without a word, as a phone that is switched off.
    void leave();

private:
    struct Meeting {
        QString appUserId;
        QString ownId;
        QString slotId;
        QString password;
        QString conference;
        bool isHost = false;
    };

    std::optional<Meeting> lookUp(const QString& appUserId, const QString& orderId);
    void enter(const Meeting& meeting);
    void logIn(const QString& userId);
    void actAsHost();
    void say(RoomAction action, qint64 content = 0);
    void sayToApp(RoomAction action, qint64 content = 0);

    World& _world;
    Dice& _dice;
    support::TempDir _folder;
    size_t _requestsSeen = 0;
    std::optional<Meeting> _meeting;
    qint64 _served = 0;
    std::optional<peers::MemberProcess> _media;
    std::optional<SocketPeer> _socket;
};

} // namespace mirovo::monkey
