#include "rtc/src/client/StatisticsFiles.h"

#include "rtc/mme/MmeCommands.h"
#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "rtc/src/toolbox/Text.h"

#include <algorithm>

namespace vyx {
namespace {

constexpr int ShortestIntervalMs = 101;

bool staysInFolder(std::string_view fileName) {
    return !fileName.empty() && std::ranges::count(rtc::split(fileName, '/'), "..") == 0;
}

} // namespace

bool StatisticsFiles::start(ZOS_TASK_ID task, const std::string& roomId, const std::string& fileName, int intervalMs,
                            std::string_view actorIds) {
    const std::lock_guard lock(_mutex);
    const char* const failure = open(task, roomId, fileName, intervalMs, actorIds);
    if (failure) {
        logFailure(__FILE__, failure);
        _records.erase(roomId);
    }
    return !failure;
}

const char* StatisticsFiles::open(ZOS_TASK_ID task, const std::string& roomId, const std::string& fileName,
                                  int intervalMs, std::string_view actorIds) {
    if (!staysInFolder(fileName) || intervalMs < ShortestIntervalMs)
        return "invalid param";
    if (_records.contains(roomId))
        return "stats already writing";
    StatsRecord& record = _records[roomId];
    for (const std::string_view id : rtc::split(actorIds, ','))
        if (!id.empty())
            record.actorIds.emplace_back(id);
    record.file.open(inLogFolder(fileName));
    if (!record.file)
        return "open stats file";
    const std::chrono::milliseconds interval(intervalMs);
    if (task == ZOS_TASK_NONE || !record.timer.startPeriodic(task, interval, [this, roomId] { write(roomId); }))
        return "start stats timer failed";
    return nullptr;
}

void StatisticsFiles::stop(const std::string& roomId) {
    const std::lock_guard lock(_mutex);
    _records.erase(roomId);
}

void StatisticsFiles::stopAll() {
    const std::lock_guard lock(_mutex);
    _records.clear();
}

void StatisticsFiles::write(const std::string& roomId) {
    const std::lock_guard lock(_mutex);
    const auto found = _records.find(roomId);
    const std::string network = _rooms.GetNetworkStatistics(roomId);
    if (found == _records.end() || network.empty())
        return;
    StatsRecord& record = found->second;
    record.file << rtc::headerLine(rtc::monotonicMs()) << network;
    for (const std::string& id : record.actorIds)
        if (const std::string text = _rooms.GetActorStatistics(roomId, id); !text.empty())
            record.file << "AcotrId: " << id << '\n' << text;
    record.file.flush();
}

} // namespace vyx
