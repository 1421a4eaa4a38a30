#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// A developer can drive the streams of a running call from a text file: each line of "<name>.cmd" in the runtime's log
// folder names a function and its arguments, and "<name>.end" gets a line with its result.

namespace rtc {

/// A command's arguments, which have been checked against its signature.
struct CommandArguments {
    /// The stream for which the file is run.
    uint32_t stream = 0;
    /// The words ("s") in order.
    std::vector<std::string> words{};
    /// The numbers ("d") in order. A negative one wraps.
    std::vector<uint32_t> numbers{};
};

struct Command {
    /// A letter for each argument that the line must give.
    std::string_view signature;
    /// Gives the result line, or nothing when the call failed to produce one.
    std::function<std::optional<std::string>(const CommandArguments&)> run;
};

using CommandTable = std::map<std::string, Command, std::less<>>;

/// Runs the lines of a command file, and gives a line for each: its result, or the line itself when it is a comment.
std::string runCommands(const CommandTable& commands, uint32_t streamId, std::string_view script);

enum class CommandFileLine { Began, Failed };

/// Runs and deletes "<name>.cmd", if there is one with more than 9 bytes, and writes a header line with `headerMs` and
/// the results to "<name>.end". `log` gets the line for the caller's own log.
void runCommandFile(std::string_view name, const CommandTable& commands, uint32_t streamId, int64_t headerMs,
                    const std::function<void(CommandFileLine kind, const std::string& line)>& log);

/// Whether the trace level is so high that the streams run their command files.
bool commandFilesAreOn();

/// The line that begins a result file, or an entry of a statistics file: "#", the number, and the local time.
std::string headerLine(int64_t milliseconds);

} // namespace rtc

/// The voice and the video component, which lie above this library, add their functions when they start.
void Mme_CmdRegister(rtc::CommandTable commands);

/// Runs "<name>.cmd" with the registered functions. A command may close the stream.
void Mme_CmdFileRun(uint32_t streamId, std::string_view name);
