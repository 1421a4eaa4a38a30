#include "rtc/mme/MmeCommands.h"

#include "rtc/mme/MmeConfig.h"
#include "rtc/mme/MmeLog.h"
#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "rtc/src/toolbox/Text.h"
#include "rtc/src/util/Files.h"

#include <ctime>
#include <mutex>
#include <sstream>

namespace rtc {
namespace {

/// A longer line is read as several.
constexpr size_t MaxLineLength = 1023;
/// A file of this size or less is taken to be still in the making.
constexpr uint64_t UnfinishedFileSize = 9;

Command resultCommand(std::string_view signature, std::function<int(const CommandArguments&)> function) {
    return {signature, [function](const CommandArguments& given) { return std::to_string(function(given)); }};
}

struct Registry {
    std::mutex mutex;
    CommandTable commands{
        {"Mme_CfgSetLogFile", resultCommand("s", [](const auto& given) { return Mme_CfgSetLogFile(given.words[0]); })},
        {"Mme_CfgSetLogLevelX",
         resultCommand("d", [](const auto& given) { return Mme_CfgSetLogLevelX(given.numbers[0]); })},
    };
};

CommandTable registeredCommands() {
    auto& registry = immortal<Registry>();
    const std::lock_guard lock(registry.mutex);
    return registry.commands;
}

std::optional<uint32_t> parseArgument(std::string_view word) {
    if (word.starts_with('+'))
        word.remove_prefix(1);
    if (const auto number = parseNumber<int32_t>(word))
        return *number;
    return parseNumber<uint32_t>(word);
}

std::optional<CommandArguments> readArguments(std::string_view signature, uint32_t streamId, std::string_view text) {
    CommandArguments arguments{.stream = streamId};
    std::istringstream words{std::string(text)};
    for (const char kind : signature) {
        std::string word;
        if (!(words >> word))
            return std::nullopt;
        if (kind == 's')
            arguments.words.push_back(word);
        else if (const auto number = parseArgument(word))
            arguments.numbers.push_back(*number);
        else
            return std::nullopt;
    }
    return arguments;
}

std::string answerTo(const CommandTable& commands, uint32_t streamId, std::string_view line) {
    const std::string_view name = line.substr(0, line.find_first_of(" \n\r\t"));
    const auto found = commands.find(name);
    if (found == commands.end())
        return "__ffi_unknown";
    const Command& command = found->second;
    const auto arguments = readArguments(command.signature, streamId, line.substr(name.size()));
    return (arguments ? command.run(*arguments) : std::nullopt).value_or("__ffi_failed");
}

} // namespace

std::string runCommands(const CommandTable& commands, uint32_t streamId, std::string_view script) {
    std::string answers;
    while (!script.empty()) {
        const std::string_view line = script.substr(0, std::min(script.find('\n'), MaxLineLength - 1) + 1);
        script.remove_prefix(line.size());
        answers += line.starts_with('#') ? std::string(line) : answerTo(commands, streamId, line) + "\n";
    }
    return answers;
}

void runCommandFile(std::string_view name, const CommandTable& commands, uint32_t streamId, int64_t headerMs,
                    const std::function<void(CommandFileLine kind, const std::string& line)>& log) {
    const std::string folder = Zos_CfgGetLogDir();
    const std::string stem = (folder.empty() ? "." : folder) + "/" + std::string(name);
    const std::string commandFile = stem + ".cmd";
    const std::string answerFile = stem + ".end";

    const auto script = Zos_FileLoad(commandFile);
    if (!script || script->size() <= UnfinishedFileSize)
        return;
    if (Zos_FileSave(answerFile, headerLine(headerMs)) == ZOS_OK) {
        log(CommandFileLine::Began, "execute file " + commandFile);
        Zos_FileAppend(answerFile, runCommands(commands, streamId, *script));
    } else {
        log(CommandFileLine::Failed, "CMD Failed: open " + answerFile);
    }
    Zos_FileRemove(commandFile);
}

bool commandFilesAreOn() {
    constexpr uint32_t HighestLevelWithout = 11;
    return Mme_CfgGetLogLevelX() > HighestLevelWithout;
}

std::string headerLine(int64_t milliseconds) {
    const std::time_t seconds = wallMs() / 1000;
    std::tm local{};
    localtime_r(&seconds, &local);
    char stamp[64];
    const size_t length = std::strftime(stamp, sizeof stamp, " %H:%M:%S %Y/%m/%d ", &local);
    return "#" + std::to_string(milliseconds) + std::string(stamp, length) + std::string(50, '=') + "\n";
}

} // namespace rtc

void Mme_CmdRegister(rtc::CommandTable commands) {
    auto& registry = rtc::immortal<rtc::Registry>();
    const std::lock_guard lock(registry.mutex);
    registry.commands.merge(commands);
}

void Mme_CmdFileRun(uint32_t streamId, std::string_view name) {
    const auto log = [](rtc::CommandFileLine kind, const std::string& line) {
        rtc::mmeLog.print(kind == rtc::CommandFileLine::Began ? ZOS_LOG_INFO : ZOS_LOG_WARN, "%s", line.c_str());
    };
    rtc::runCommandFile(name, rtc::registeredCommands(), streamId, rtc::wallMs(), log);
}
