#pragma once

#include "rtc/mtc/MtcInit.h"
#include "rtc/mtc/api/Provisions.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <thread>

namespace rtc {
class ReachabilityWatch;
}

namespace rtc::mtc {

class Login;
class SignIn;

/// The client API's state in this process. All but the last three members are the main thread's.
struct Environment {
    Environment();
    ~Environment();

    MtcHost host;
    std::string appVersion;
    bool isInitialised = false;
    bool isMediaStarted = false;
    Provisions provisions;
    std::unique_ptr<ReachabilityWatch> reachability;

    std::string profilesFolder = "profiles";
    /// Empty until a client has been open.
    std::string tempFolder;
    /// The user whose client is open.
    std::optional<std::string> user;
    /// There is one while the client is started.
    std::shared_ptr<SignIn> signIn;
    /// There is one while the client API is initialised.
    std::shared_ptr<Login> login;

    std::atomic<std::thread::id> mainThread;
    std::mutex lastReasonMutex;
    std::string lastReason;
};

Environment& environment();

/// Logs the error, keeps `reason` as the last one, and gives ZOS_FAILED.
[[gnu::format(printf, 2, 3)]] int refuse(const char* reason, const char* format, ...);

/// A line for the host's console that is not for the log.
void printToConsole(const std::string& line);

} // namespace rtc::mtc
