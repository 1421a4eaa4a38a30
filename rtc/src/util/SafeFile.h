#pragma once

#include "rtc/src/util/Result.h"

#include <optional>
#include <string>
#include <string_view>

// Files that survive a crash while they are written: whenever it comes, the next load gives the old content or the new,
// never a mixture. A file has one writer at a time.

/// Writes "<path>.recovery" first, then the file itself, then removes the former.
int Zos_SafeFileSave(const std::string& path, std::string_view bytes);
/// Restores the file first when a recovery file was left behind.
std::optional<std::string> Zos_SafeFileLoad(const std::string& path);
