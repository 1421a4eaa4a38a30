#pragma once

#include "rtc/src/zos/Task.h"

/// Creates the voice engine, starts the task "MVC" and applies the provisioned audio processing. The runtime must run.
/// Starting twice is harmless.
int Mvc_Start();
/// Closes the streams that are still open and destroys the engine. The module may be started again. Fails,
/// harmlessly, when it has never run.
int Mvc_Stop();
/// ZOS_TASK_NONE unless the module runs.
ZOS_TASK_ID Mvc_GetTaskId();
