#pragma once

#include "rtc/sessions/names/MtcLoginNames.h"
#include "rtc/sessions/profiles/SystemProfile.h"
#include "rtc/src/zos/Event.h"

namespace rtc::mtc {

/// Asks the access entry for the client's configuration, and stores in the user's profile what it says of the realm,
/// the kind of authorisation and the services' addresses.
class Provisioning {
public:
    /// Gets the status of a failure, or none.
    using Done = std::function<void(std::optional<MTC_CLI_STATUS> failure)>;

    bool isDone() const { return _isDone; }
    /// Takes the place of a request that is under way.
    int start(Done done);

private:
    bool _isDone = false;
    ZOS_SUBSCRIPTION _outcome;
};

/// Takes an ARC_AC_REASON.
MTC_CLI_STATUS statusOfReason(int accessReason);

/// Reads an "http://" or "https://" URL. Where it names no port, the former has 80 and the latter `httpsPort`.
std::optional<ServiceAddress> Mtc_UeParseUrl(std::string_view url, uint16_t httpsPort);

} // namespace rtc::mtc
