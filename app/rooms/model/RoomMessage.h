#pragma once

#include "app/base/Model.h"
#include "app/base/Number.h"

#include <QDateTime>

namespace mirovo {

/// What a "say" on the room socket means.
enum class RoomAction {
    None = 0,
    Duration = 1,     ///< host to all, each second; the content is the seconds served
    RequestSpeak = 2, ///< guest to all
    RespondSpeak = 3, ///< host to one guest; the content is 1 for yes
    Speaking = 4,     ///< guest to all
    EndSpeak = 5,     ///< guest to all
    StopSoon = 6,     ///< host to all, as are the next four
    Stop = 7,
    Pause = 8,
    Timeout = 9,      ///< the pause has lasted too long
    CreateRoom = 10,  ///< the room has a new conference
    EnableVideo = 11, ///< host to one guest, as is the next
    DisableVideo = 12,
};

/// An object from the room socket.
class RoomMessage : public Model {
public:
    QString type; ///< "login", "logout" or "say"
    QDateTime time;
    QString fromSocketId;
    QString fromSocketName; ///< The sender's user id.
    QString toSocketId;
    Number actionNumber;
    Number content;

    /// None unless it is a say.
    RoomAction action() const { return type == "say" ? RoomAction(actionNumber.toInt()) : RoomAction::None; }
    /// Whether only the host may say this.
    bool isHostAction() const;
    QString description() const;

    Fields fields() const override;
    void didMap(const QJsonObject& json) override;
};

} // namespace mirovo
