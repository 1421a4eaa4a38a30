#include "rtc/sessions/rse/call/ReleaseReason.h"

#include "rtc/external/src/CallEx/CallKeys.h"
#include "rtc/sessions/names/MtcCallNames.h"
#include "rtc/src/toolbox/Text.h"

namespace rtc::rse {
namespace {

constexpr std::pair<std::string_view, MTC_CALL_STATUS> ServerReasons[] = {
    {"Not Exists", MTC_CALL_NOT_FOUND},
    {"No Sessions", MTC_CALL_USER_OFFLINE},
    {"Timeout", MTC_CALL_TIMEOUT},
    {"OpenCallServer Terminate", MTC_CALL_SERVER_TERMINATED},
    {"Super Long Talking Clean", MTC_CALL_TOO_LONG},
    {"RPC getUserId() Failed", MTC_CALL_ACCOUNT_SERVICE_FAILED},
    {"RPC getSessions() Failed", MTC_CALL_ACCOUNT_SERVICE_FAILED},
    {"RPC onInvited() Failed", MTC_CALL_PEER_UNREACHABLE},
    {"RPC onWaitingAcception() Failed", MTC_CALL_PEER_UNREACHABLE},
    {"RPC onAccepted() Failed", MTC_CALL_PEER_UNREACHABLE},
    {"CallServer Resource Insufficient", MTC_CALL_SERVER_BUSY},
    {"CallServer Internal Error", MTC_CALL_SERVER_ERROR},
    {"RPC allocEndpoint() Failed", MTC_CALL_NO_ENDPOINT},
};

MTC_CALL_STATUS statusOf(std::string_view serverReason) {
    for (const auto& [kind, status] : ServerReasons) {
        if (serverReason.starts_with(kind))
            return status;
    }
    return MTC_CALL_ERROR;
}

} // namespace

std::optional<std::string> findProperty(const Common::StrStrMap& props, const char* key) {
    const auto found = props.find(key);
    return found == props.end() ? std::nullopt : std::optional(found->second.str());
}

ReleaseReason ReleaseReason::of(const Common::StrStrMap& props) {
    if (const auto number = findProperty(props, CallEx::ReasonKey)) {
        const int status = parseNumber<int>(*number).value_or(MTC_CALL_NORMAL);
        return {status == MTC_CALL_ERROR ? MTC_CALL_PEER_ERROR : status, findProperty(props, CallEx::DescriptionKey)};
    }
    const auto text = findProperty(props, CallEx::ServerReasonKey);
    if (!text)
        return {MTC_CALL_NORMAL};
    const size_t colon = text->find(':');
    return {statusOf(*text), colon == text->npos ? std::nullopt : std::optional(text->substr(colon + 1))};
}

} // namespace rtc::rse
