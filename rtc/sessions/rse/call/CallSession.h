#pragma once

#include "rtc/mvc/MvcStatistics.h"
#include "rtc/mvd/MvdStatistics.h"
#include "rtc/sessions/names/MtcCallNames.h"
#include "rtc/src/util/Json.h"

#include <bitset>
#include <memory>

namespace rtc::rse {

class RseEx;

/// A call only moves down this list.
enum class CallState {
    Created = 0,
    Outgoing = 1,
    Alerting = 2, ///< at the peer
    Incoming = 3,
    Connecting = 4,
    Talking = 5,     ///< media has arrived
    Terminating = 6, ///< our release is on its way
    Terminated = 7,
};

enum class CallService { Hold = 0, Held = 2, Audio = 3, Video = 5 };

/// The network status of a stream on which nothing arrives.
inline constexpr int Disconnected = -3;

/// A call as the app knows it. It outlasts the call itself, so that the reports can be read afterwards.
struct CallSession {
    explicit CallSession(MTC_CALL_ID ownId);
    CallSession(const CallSession&) = delete;
    CallSession& operator=(const CallSession&) = delete;

    /// Posts the notification with the call's id in front of `values`.
    void notify(const char* notification, Json::Object values = {}) const;
    void notifyEnd(int status, const std::optional<std::string>& description = {});
    void notifyAlert(MTC_CALL_ALERT type);

    bool has(CallService service) const { return services[size_t(service)]; }
    /// Notifies a change by the name that fits, unless that is null. True when it has.
    bool setService(CallService service, bool on, const char* whenSet, const char* whenCleared);

    const MTC_CALL_ID id;
    /// In seconds since 1970.
    const int64_t createdAt;
    /// The render id of the received picture.
    const std::string name;

    CallState state = CallState::Created;
    std::bitset<32> services;
    /// Whether the user has hung up, or asked to replace the call.
    bool isReleasedLocally = false;
    bool isReplacePending = false;

    std::string callerDisplay;
    std::string calleeDisplay;
    std::string preferredUri;

    int audioNetworkStatus = Disconnected;
    int videoNetworkStatus = Disconnected;
    /// As Arc_McGetState gives it.
    const char* mediaState = "IDLE";

    MvcSessionReport audioReport;
    MvdSessionReport videoReport;
    std::optional<std::string> pathReport;
    std::optional<std::string> endpointHost;
    std::optional<std::string> contentHost;

    /// Null once the call is freed. It comes last, because its end writes to the members above.
    std::shared_ptr<RseEx> call;
};

} // namespace rtc::rse
