#include "app/rooms/model/RoomMember.h"

namespace mirovo {

void RoomMember::startRender(VideoView* view) const {
    if (confInfo)
        confInfo->startRender(view);
}

QString RoomMember::description() const {
    return QString(R"({"UserId" = "%1", "Username" = "%2", "SocketId" = "%3", "conference" = "%4"})")
        .arg(userId, username, socketIds.join(" "), confInfo ? confInfo->description() : QString());
}

} // namespace mirovo
