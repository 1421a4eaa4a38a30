#pragma once

#include "peers/member/Senses.h"
#include "rtc/mtc/Mtc.h"
#include "rtc/mtc/MtcCall.h"

namespace peers {

/// Does what an app does in a conference: once joined, it sends its sound and picture and asks for everybody else's.
/// In a call, which the cloud starts, it does the same with its peer.
/// Its commands:
///
///     login USER PASSWORD         logout
///     create [PARAMETERS]         a video conference; the parameters are those of Mtc_ConfCreate
///     query NUMBER                join URI [PASSWORD]         leave
///     meet NUMBER [PASSWORD]      query and join, as soon as it is logged in
///     start MEDIA                 stop MEDIA                  command NAME PARAMETERS
///     say [FILE.wav]              it speaks that once, and is silent from then on
///     network                     as if the network had changed
///     memory                      the "kilobytes" that it has allocated
///     collect                     from now on the RPC layer's log lines are taken off its queue, as by a log server
///     report [FILE.wav]           what it has seen and heard since the last report; see Senses::report
class Member {
public:
    Member(const std::string& name, qivmme::audio::Samples voice);

    /// Gives the command's "result", which is that of the client API's function, or the report.
    rtc::Json run(std::string_view line);

private:
    struct Appointment {
        int64_t number;
        std::string password;
    };

    /// Gives -1 for a command that is none.
    int64_t call(const std::string& verb, const std::string& first, const std::string& rest);
    int64_t join(const std::string& uri, const std::string& password);
    void onNotification(const rtc::Notification& notification);
    void joinCall(MTC_CALL_ID id);
    void watch(const rtc::Json& participant);

    Senses _senses;
    MTC_CONF_ID _conference = MTC_CONF_NONE;
    std::optional<Appointment> _appointment;
    const rtc::NotificationCenter::Observation _observation;
};

} // namespace peers
