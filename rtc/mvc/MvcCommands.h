#pragma once

#include "rtc/mme/MmeCommands.h"

namespace rtc {

/// The voice functions that a command file may call.
CommandTable voiceCommands();

} // namespace rtc
