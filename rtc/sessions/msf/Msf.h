#pragma once

#include "rtc/mvc/MvcEvents.h"
#include "rtc/mvd/MvdEvents.h"
#include "rtc/src/zos/Event.h"

// The media service framework: the passive task "MSF", which brings the events of the voice and video components to
// the main thread, and the components that live as long as it does. Call it on the main thread.

inline constexpr ZOS_EVNT<MvcEvnt> kMsfMvcEvntNotifcaiton{"kMsfMvcEvntNotifcaiton"};
inline constexpr ZOS_EVNT<MvdEvnt> kMsfMvdEvntNotifcaiton{"kMsfMvdEvntNotifcaiton"};

/// Succeeds when it runs already.
int Msf_TaskStart();
/// Stops all components. Fails unless it runs.
int Msf_TaskStop();
ZOS_TASK_ID Msf_GetTaskId();

/// 0 stands for none.
using MSF_COMP_ID = uint32_t;

/// Any of the functions may be missing.
struct MSF_COMP {
    std::string name;
    /// A result other than ZOS_OK fails the start.
    std::function<int()> init{};
    std::function<void()> stop{};
    /// The data is a MvcEvnt or a MvdEvnt. ZOS_OK keeps it from the components that were started later.
    std::function<int(const ZOS_MSG&)> onEvent{};
};

/// For a name that is in use it gives that component's id and starts nothing.
int Msf_CompStart(MSF_COMP component, MSF_COMP_ID& id);
/// An unknown id is no failure.
int Msf_CompStop(MSF_COMP_ID id);
