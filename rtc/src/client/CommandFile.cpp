#include "rtc/src/client/CommandFile.h"

#include "rtc/mme/MmeCommands.h"
#include "rtc/src/client/Vyx.h"
#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/client/room/ClientServices.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "rtc/src/util/Files.h"

#include <fstream>
#include <sstream>

namespace {

using std::string;

constexpr uint64_t SmallestFile = 10;

/// Reads a command's arguments from the rest of its line, and gives the text of its result.
using Command = std::function<string(std::istream& arguments)>;

template <class... Arguments, class Function>
Command command(Function function) {
    return [function](std::istream& line) -> string {
        std::tuple<Arguments...> arguments;
        std::apply([&](auto&... each) { ((line >> each), ...); }, arguments);
        if (!line)
            return "__ffi_failed";
        if constexpr (std::is_void_v<std::invoke_result_t<Function, Arguments...>>) {
            std::apply(function, arguments);
            return {};
        } else {
            return std::to_string(std::apply(function, arguments));
        }
    };
}

void setNetworkLimits(int delay, int jitter, int loss, int reorder, int rate, int queueLimit, int isSend) {
    Vyx_SetNetworkLimits({delay, jitter, loss, reorder, rate, queueLimit}, isSend != 0);
}

std::map<string, Command> commandsFor(const string& roomId) {
    const auto inRoom = [&](auto function) { return std::bind_front(function, roomId); };
    return {
        {"Vyx_SetNetworkLimits", command<int, int, int, int, int, int, int>(setNetworkLimits)},
        {"Vyx_Leave", command<>(inRoom(Vyx_Leave))},
        {"Vyx_StartStatistics", command<string, int, string>(inRoom(Vyx_StartStatistics))},
        {"Vyx_StopStatistics", command<>(inRoom(Vyx_StopStatistics))},
        {"Vyx_OpenFileAsCamera", command<string>(Vyx_OpenFileAsCamera)},
        {"Vyx_CloseFile", command<string>(Vyx_CloseFile)},
        {"Vyx_SetVideoCapture", command<string>(inRoom(Vyx_SetVideoCapture))},
        {"Vyx_SubscribeVideo", command<string, int, int, string>(inRoom(Vyx_SubscribeVideo))},
        {"Vyx_UnsubscribeVideo", command<string>(inRoom(Vyx_UnsubscribeVideo))},
    };
}

void runLines(std::istream& lines, const string& roomId, std::ostream& results) {
    const std::map<string, Command> commands = commandsFor(roomId);
    for (string line; std::getline(lines, line);) {
        const string name = line.substr(0, line.find_first_of(" \t\r"));
        std::istringstream arguments(line.substr(name.size()));
        if (line.starts_with('#'))
            results << line << '\n';
        else
            results << (commands.contains(name) ? commands.at(name)(arguments) : "__ffi_unknown") << '\n';
    }
}

} // namespace

void Vyx_CmdFileRun(const string& roomId, const string& name) {
    const string commandPath = vyx::inLogFolder(name + ".cmd");
    const string resultPath = vyx::inLogFolder(name + ".end");
    std::ifstream lines(commandPath);
    if (!lines || Zos_FileSizeByPath(commandPath) < SmallestFile)
        return;
    if (std::ofstream results(resultPath); results) {
        results << rtc::headerLine(rtc::monotonicMs());
        vyx::log(vyx::LogInfo, "execute file %s", commandPath.c_str());
        runLines(lines, roomId, results);
    } else {
        vyx::log(vyx::LogWarning, "CMD Failed: open %s", resultPath.c_str());
    }
    Zos_FileRemove(commandPath);
}
