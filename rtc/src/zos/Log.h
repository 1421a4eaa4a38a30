#pragma once

#include "rtc/src/util/Result.h"

#include <cstdarg>
#include <cstdint>
#include <functional>
#include <string>

// The stack's one log. It works on any thread, whether the runtime runs or not, and settings apply at once.
// A line reads "2024-05-01 12:00:00.123 ARC: INFO: text\n", in local time.

/// The bits of a level mask.
enum ZOS_LOG_LEVEL : uint32_t {
    ZOS_LOG_FATAL = 1,
    ZOS_LOG_ERROR = 2,
    ZOS_LOG_WARN = 4,
    ZOS_LOG_INFO = 8,
    ZOS_LOG_DEBUG = 16,
    ZOS_LOG_FUNC = 256,
};

/// Writes one line under a module's tag when the mask has the level.
[[gnu::format(printf, 3, 0)]] void Zos_LogPrintV(const char* tag, uint32_t level, const char* format,
                                                 va_list arguments);
[[gnu::format(printf, 3, 4)]] void Zos_LogPrint(const char* tag, uint32_t level, const char* format, ...);

/// One line under the runtime's own tag, "ZOS".
[[gnu::format(printf, 1, 2)]] void Zos_LogError(const char* format, ...);
[[gnu::format(printf, 1, 2)]] void Zos_LogWarn(const char* format, ...);
[[gnu::format(printf, 1, 2)]] void Zos_LogInfo(const char* format, ...);
[[gnu::format(printf, 1, 2)]] void Zos_LogDebug(const char* format, ...);

/// Writes the buffered lines to the log file.
void Zos_LogFlush();

/// Hands a line to the print hook alone, whatever the mask.
void Zos_Print(const std::string& text);

/// Gets a whole line with its line end, on the thread that wrote it.
using ZOS_LINE_HOOK = std::function<void(const std::string& line)>;

/// FATAL to INFO until set.
void Zos_CfgSetLogLevel(uint32_t mask);
void Zos_CfgSetLogFunc(ZOS_LINE_HOOK hook);
void Zos_CfgSetPrintFunc(ZOS_LINE_HOOK hook);

/// No file is written until it has a name.
void Zos_CfgSetLogFile(const std::string& name);
/// Refuses more than 510 bytes. Empty, as it is until set, means the current folder.
int Zos_CfgSetLogDir(const std::string& folder);
std::string Zos_CfgGetLogDir();
/// A file that has grown beyond this (100000 until set) becomes "<name>.1", in place of the one before.
void Zos_CfgSetLogFileSize(size_t bytes);
/// How much may wait to be written (4096 until set); 0 writes each line at once.
void Zos_CfgSetLogBufSize(size_t bytes);
