#pragma once

#include "rtc/src/client/room/RoomOperations.h"
#include "rtc/src/zos/OwnedTimer.h"

#include <fstream>

namespace vyx {

/// Files in the log folder to which rooms' statistics are written periodically, one for each room. Any thread may call.
class StatisticsFiles {
public:
    explicit StatisticsFiles(const RoomOperations& rooms) : _rooms(rooms) {}

    /// The writing runs on `task`, which must have stopped before this is destroyed. `actorIds` are separated by
    /// commas. A failure, a second start included, stops the room's file.
    bool start(ZOS_TASK_ID task, const std::string& roomId, const std::string& fileName, int intervalMs,
               std::string_view actorIds);
    void stop(const std::string& roomId);
    void stopAll();

private:
    struct StatsRecord {
        std::ofstream file;
        VyxActorIds actorIds;
        rtc::OwnedTimer timer;
    };

    /// Gives why it has failed, or null.
    const char* open(ZOS_TASK_ID task, const std::string& roomId, const std::string& fileName, int intervalMs,
                     std::string_view actorIds);
    void write(const std::string& roomId);

    const RoomOperations& _rooms;
    std::mutex _mutex;
    std::map<std::string, StatsRecord> _records;
};

} // namespace vyx
