#include "app/rooms/RoomLog.h"

namespace mirovo {

Q_LOGGING_CATEGORY(roomLog, "mirovo.rooms", QtWarningMsg)

} // namespace mirovo
