#pragma once

#include "rtc/mme/MmeCommands.h"

namespace rtc {

/// The video functions that a command file may call.
CommandTable videoCommands();

} // namespace rtc
