#include "rtc/src/client/CommandFile.h"

#include "rtc/mme/common/FlatCommands.h"
#include "rtc/src/client/Vyx.h"
#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/toolbox/Stopwatch.h"

using std::string;

namespace {

void setNetworkLimits(int delay, int jitter, int loss, int reorder, int rate, int queueLimit, int isSend) {
    Vyx_SetNetworkLimits({delay, jitter, loss, reorder, rate, queueLimit}, isSend != 0);
}

void subscribeVideo(const string& roomId, const string& actorId, int spatialLevel, int temporalLevel,
                    const string& renderTag) {
    Vyx_SubscribeVideo(roomId, actorId, spatialLevel, temporalLevel, renderTag);
}

rtc::CommandTable commandsFor(const string& roomId) {
    return {
        {"Vyx_SetNetworkLimits", rtc::plainCommand(setNetworkLimits)},
        {"Vyx_Leave", rtc::boundCommand(roomId, Vyx_Leave)},
        {"Vyx_StartStatistics", rtc::boundCommand(roomId, Vyx_StartStatistics)},
        {"Vyx_StopStatistics", rtc::boundCommand(roomId, Vyx_StopStatistics)},
        {"Vyx_OpenFileAsCamera", rtc::plainCommand(Vyx_OpenFileAsCamera)},
        {"Vyx_CloseFile", rtc::plainCommand(Vyx_CloseFile)},
        {"Vyx_SetVideoCapture", rtc::boundCommand(roomId, Vyx_SetVideoCapture)},
        {"Vyx_SubscribeVideo", rtc::boundCommand(roomId, subscribeVideo)},
        {"Vyx_UnsubscribeVideo", rtc::boundCommand(roomId, Vyx_UnsubscribeVideo)},
    };
}

} // namespace

void Vyx_CmdFileRun(const string& roomId, const string& name) {
    const auto log = [](rtc::CommandFileLine kind, const string& line) {
        vyx::log(kind == rtc::CommandFileLine::Began ? vyx::LogInfo : vyx::LogWarning, "%s", line.c_str());
    };
    rtc::runCommandFile(name, commandsFor(roomId), /*streamId=*/0, rtc::monotonicMs(), log);
}
