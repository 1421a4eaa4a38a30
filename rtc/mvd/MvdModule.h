#pragma once

#include "rtc/src/zos/Task.h"

#include <optional>
#include <string_view>

/// Creates the video engine and starts the task "MVD". The runtime must run. Starting twice is harmless.
int Mvd_Start();
/// Closes the streams that are still open and destroys the engine. The module may be started again.
void Mvd_Stop();
/// ZOS_TASK_NONE unless the module runs.
ZOS_TASK_ID Mvd_GetTaskId();

/// Sets up the engine's trace. A `level` other than 0 sets its filter; a `name` has it written to "<name>0.log" or
/// "<name>1.log" in the media log folder; neither of them switches the file off. Fails unless the module runs.
int Mvdw_SetTrace(std::optional<std::string_view> name, uint32_t level);
