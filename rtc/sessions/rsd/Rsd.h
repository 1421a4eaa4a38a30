#pragma once

#include "rtc/src/notify/NotificationCenter.h"
#include "rtc/src/util/Result.h"

// The enabler dispatcher, which runs while a client is open. It brings every notification of the stack to the main
// thread, and stops the enablers when the client closes. Any thread may post and perform; the rest is for the main
// thread. What is still on its way when the dispatcher stops is dropped, and never reaches the next one.

using RsdNtfn = rtc::Notification;
using RSD_NTFN_CB = std::function<void(const RsdNtfn&)>;

/// `runner` gets every notification, after its subscribers. Succeeds when the dispatcher runs already.
int Rsd_Start(RSD_NTFN_CB runner);
int Rsd_Stop();
/// Expires with the dispatcher that runs now; see rtc::completion.
std::weak_ptr<void> Rsd_Lifetime();

/// Posts to the runner only.
int Rsd_EnbLeaveNtfn(std::string name, uintptr_t cookie = 0, rtc::Json parameters = {});
/// Posts to the subscribers as well. They are found by the address of the name, which must be one of the constants.
int Rsd_EnbLeaveNtfnM(const char* name, uintptr_t cookie = 0, rtc::Json parameters = {});

/// A subscription lasts while this is kept, and at most as long as the dispatcher; null stands for none.
using RSD_SUBSCRIPTION = std::shared_ptr<const RSD_NTFN_CB>;
[[nodiscard]] RSD_SUBSCRIPTION Rsd_EnbRegNtfnCb(const char* name, RSD_NTFN_CB callback);

/// Runs `start` and, if that gives ZOS_OK, keeps `stop` for later. Succeeds at once for a name that is running.
int Rsd_EnbStart(const std::string& name, const std::function<int()>& start, std::function<void()> stop);
/// Harmless for a name that isn't running.
void Rsd_EnbStop(const std::string& name);

enum RSD_TQ_TYPE : uint32_t {
    RSD_TQ_MAIN = 0,     ///< at once, when the caller is on the main thread
    RSD_TQ_WORKER_1 = 1, ///< the task "RSDTQ1", started on first use
    RSD_TQ_WORKER_2 = 2,
};

int Rsd_TqPerform(uint32_t type, std::function<void()> work);
