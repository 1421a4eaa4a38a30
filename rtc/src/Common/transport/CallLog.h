#pragma once

#include "Common/Containers.h"
#include "Common/Stream.h"
#include "Common/String.h"

// What the log lines of server calls and agent calls share.
namespace Common {

/// A call that took this long is logged as a warning.
constexpr unsigned SlowCallMs = 12000;

/// Whether the global level is at least `level` and the command's own is above it.
bool logsCall(int level, const String& command);

/// ",account[...]", or nothing for a call without an account.
String accountPart(const StrStrMap& params);
/// ",this:[...]" with the address in hexadecimal.
String thisPart(const void* call);
/// The first 255 bytes in hexadecimal, and again as text.
String dumpPart(const Stream& data);

} // namespace Common
