#include "rtc/sessions/rse/RseCallApi.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rse/Rse.h"
#include "rtc/sessions/rse/call/Calls.h"
#include "rtc/sessions/rse/call/RseEx.h"

using namespace rtc;
using rse::CallSession, rse::RseEx;

namespace {

CallSession* findSession(MTC_CALL_ID id) {
    const auto environment = Rse_EnvLocate();
    return environment && environment->calls ? environment->calls->sessions().find(id) : nullptr;
}

/// These two log that there is none, in the name of the calling function.
CallSession* sessionOf(MTC_CALL_ID id, const char* function = __builtin_FUNCTION()) {
    CallSession* session = findSession(id);
    if (!session)
        rseLog.error("%s invalid sess<%u>.", shortName(function), id);
    return session;
}

RseEx* callOf(MTC_CALL_ID id, const char* function = __builtin_FUNCTION()) {
    if (Rse_ExExists(id))
        return findSession(id)->call.get();
    rseLog.error("%s invalid sess<%u>.", shortName(function), id);
    return nullptr;
}

} // namespace

bool Rse_ExExists(MTC_CALL_ID id) {
    const CallSession* session = findSession(id);
    if (!session)
        rseLog.error("ExFromId no session<%u>.", id);
    else if (!session->call)
        rseLog.info("ExFromId session<%u> not ex.", id);
    return session && session->call;
}

std::optional<std::string> Rse_ExGetPeerName(MTC_CALL_ID id) {
    if (!Rse_ExExists(id)) {
        rseLog.error("ExGePeerName invalid id %u.", id);
        return std::nullopt;
    }
    const std::string& peer = findSession(id)->call->peer();
    const size_t colon = peer.find(':');
    const size_t at = peer.rfind('@');
    if (at == peer.npos || colon > at)
        return std::nullopt;
    return peer.substr(colon + 1, at - colon - 1);
}

std::optional<std::string> Rse_SessGetCallId(MTC_CALL_ID id) {
    const RseEx* call = callOf(id);
    if (!call)
        return std::nullopt;
    const std::string text = std::to_string(static_cast<unsigned long long>(call->callId()));
    if (call->callId() == RseEx::NoCallId)
        rseLog.info("SessGetCallId sess<%u> id<-1>.", id);
    else
        rseLog.info("SessGetCallId sess<%u> id<%s>%s.", id, text.c_str(), call->isOpenAtServer() ? "" : " released");
    return text;
}

bool Rse_SessHasVideo(MTC_CALL_ID id) {
    RseEx* call = callOf(id);
    return call && call->media().uses(mnf::Medium::Video);
}

int Rse_ExAttachCamera(MTC_CALL_ID id, const std::string& camera) {
    RseEx* call = callOf(id);
    return Zos_Result(call && call->media().attachCamera(camera));
}

std::optional<std::string> Rse_SessGetName(MTC_CALL_ID id) {
    const CallSession* session = sessionOf(id);
    return session ? std::optional(session->name) : std::nullopt;
}

std::optional<MvcSessionReport> Rse_ConnGetAudioReport(MTC_CALL_ID id) {
    const CallSession* session = sessionOf(id);
    return session ? std::optional(session->audioReport) : std::nullopt;
}

std::optional<MvdSessionReport> Rse_ConnGetVideoReport(MTC_CALL_ID id) {
    const CallSession* session = sessionOf(id);
    return session ? std::optional(session->videoReport) : std::nullopt;
}

std::optional<std::string> Rse_SessGetArcReport(MTC_CALL_ID id) {
    const CallSession* session = sessionOf(id);
    return session ? session->pathReport : std::nullopt;
}

std::optional<std::string> Rse_SessGetArcSts(MTC_CALL_ID id, std::string_view name) {
    const CallSession* session = sessionOf(id);
    if (session && name == "EpAddr")
        return session->endpointHost;
    if (session && name == "CpAddr")
        return session->contentHost;
    return std::nullopt;
}
