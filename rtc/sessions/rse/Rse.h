#pragma once

#include "rtc/sessions/rse/call/CallHost.h"

#include <memory>

// The session enabler "RSE", which holds the conferences and the calls of a client. For the main thread.

/// Before the sign-in is sent: what needs a login waits for MtcCliServerLoginOkNotification. Harmless while it runs.
int Rse_EnbStart(rtc::rse::CallHost host);
/// Ends every session without a notification.
void Rse_EnbStop();

namespace rtc::rse {

class Calls;
class Conferences;

/// What lives from the enabler's start to its stop: one member for each kind of session.
struct Environment {
    std::shared_ptr<Conferences> conferences;
    std::shared_ptr<Calls> calls;
};

} // namespace rtc::rse

/// Null unless the enabler runs.
std::shared_ptr<rtc::rse::Environment> Rse_EnvLocate();
