#pragma once

#include "rtc/src/util/Result.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

// The settings of the media environment. They work before Mme_Start and outlast Mme_Stop. A text is cut to 511 bytes.

/// Where the engines' traces go; "." until set.
std::string Mme_CfgGetLogDir();
int Mme_CfgSetLogDir(std::string_view folder);
/// Where "mme.ini" and "mdm.ini" lie; "." until set.
std::string Mme_CfgGetProfDir();
int Mme_CfgSetProfDir(std::string_view folder);

/// The level mask of the logs in MmeLog.h; 15 until set.
uint32_t Mme_CfgGetLogLevel();
int Mme_CfgSetLogLevel(uint32_t mask);

/// How much the engines trace; 5 until set. Above 11 the command files are run as well.
uint32_t Mme_CfgGetLogLevelX();
int Mme_CfgSetLogLevelX(uint32_t level);
/// Whether the engines trace through Mme_TraceWrite, as they do until set, or into files of their own.
bool Mme_CfgGetTraceToLog();
int Mme_CfgSetTraceToLog(bool on);
/// What the names of the engines' own trace files begin with; "mme" until set.
std::string Mme_CfgGetLogFile();
int Mme_CfgSetLogFile(std::string_view name);

/// Whether received video is kept in step with its voice stream.
bool Mme_CfgGetSyncAudio();
int Mme_CfgSetSyncAudio(bool on);
/// Only stored.
int Mme_CfgSetDumpDebug(bool on);

/// Is told a new trace file name (with level 0) or a new trace level (with no name), on the setter's thread.
using MME_TRACE_LISTENER = std::function<void(std::optional<std::string_view> name, uint32_t level)>;
/// For the video component, which lies above this library and follows the two settings while it runs.
void Mme_CfgSetTraceListener(MME_TRACE_LISTENER listener);
