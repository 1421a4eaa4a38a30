#pragma once

#include "rtc/src/util/Result.h"
#include "rtc/src/zos/MainQueue.h"

#include <memory>

/// The host's main thread, for the next start. Without one the runtime starts a thread to play that role.
void Zos_CfgSetMainQueue(std::shared_ptr<rtc::MainQueue> queue);
/// Whether, from the next start, the timer task has a thread of its own. Until set it runs on the main thread.
void Zos_CfgSetTimerActive(bool active);

/// Starts tasks, timers and events. Several modules may start the runtime; it runs until each has stopped it.
int Zos_SysInit();
/// Stops the tasks that still run, newest first, ends all timers and subscriptions, and flushes the log. Slots and
/// settings stay.
void Zos_SysDestroy();
