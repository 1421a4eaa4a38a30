#pragma once

#include <string>
#include <string_view>

// The room client's own log: a text file with one line for each entry, such as "12:00:00.123 text". Any thread may
// write to it, under any lock. Entries are dropped while no file is open.
namespace vyx {

/// The bits of the level mask.
enum LogLevel : unsigned {
    LogFatal = 1,
    LogError = 2,
    LogWarning = 4,
    LogInfo = 8,
    LogDetail = 16,
    LogTrace = 256,
};

/// The message is cut at its first line break, and after 2032 characters.
[[gnu::format(printf, 2, 3)]] void log(LogLevel level, const char* format, ...);

/// What the application object's lines give as their source.
inline constexpr const char* AppSource = "mk/../../src/client/vyx_app";

/// The warning "<source>:<line> failed:<what>".
void logFailure(const char* source, const char* what, int line = __builtin_LINE());

/// Empties the file and writes to it from now on, unless one is open already.
void openLog(const std::string& path);
void closeLog();
void flushLog();
/// With `copyToSystemLog` every entry goes to the system's log as well, whatever the mask.
void setLogMask(unsigned mask, bool copyToSystemLog);

/// The file "vyx_<n>.log" of the folder that is to be written next: the first that is missing or older than the one
/// before it. There are ten of them, or as many more as the environment's VYX_NUM_MAX_LOG_FILE says.
std::string nextLogFile(const std::string& folder);

/// A signalling or attribute text with "***" in place of its passwords and keys. The text need not be valid JSON.
std::string withoutSecrets(std::string_view text);

} // namespace vyx
