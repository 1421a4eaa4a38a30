#pragma once

#include "app/base/Property.h"
#include "app/rooms/model/ConfMember.h"

namespace mirovo {

enum class SpeakState { None = 0, Requested = 1, Speaking = 2 };

/// Somebody who has booked the room or hosts it, present or not.
class RoomMember {
public:
    RoomMember(QString userId, QString username, QString iconUrl)
        : userId(std::move(userId)), username(std::move(username)), iconUrl(std::move(iconUrl)) {}

    const QString userId;
    const QString username;
    const QString iconUrl;
    /// Of each connection to the room socket, the newest last. After a change of network there are two for a while.
    QStringList socketIds;
    /// Null while not in the conference.
    Ref<ConfMember> confInfo;
    Property<SpeakState> speakState;
    /// The host doesn't want to hear of this guest's raised hand.
    bool mutedRequest = false;
    /// Since their last login they haven't said again what `speakState` tells, and may have lost it with their app.
    Disposable speakExpiry;

    bool isOnSocket() const { return !socketIds.isEmpty(); }

    // These do nothing while the member is not in the conference.
    void startRender(VideoView* view) const;
    void stopRender() const { startRender(nullptr); }

    QString description() const;
};

} // namespace mirovo
