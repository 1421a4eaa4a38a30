// Creating a conference and finding one: the two requests to the room service's entry.

#include "rtc/arc/ArcAgents.h"
#include "rtc/external/src/VYX/VYX.h"
#include "rtc/mtc/MtcConf.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rsd/MainThread.h"
#include "rtc/sessions/rsd/Rsd.h"
#include "rtc/sessions/rse/conference/ConfUri.h"

#include <algorithm>

using namespace rtc;
using Common::String, Common::StrStrMap;

namespace {

constexpr int64_t SmallestCapacity = 4;

/// A value that is not among the `allowed` becomes the first of them.
void takeChoice(String& property, const Json& value, std::initializer_list<int64_t> allowed) {
    property = String(std::ranges::count(allowed, value.asInt()) ? value.asInt() : *allowed.begin());
}

void Mtc_ConfCreateParseParm(StrStrMap& props, const Json& parameters) {
    for (const auto& [key, value] : parameters.members()) {
        const std::string text = value.asString();
        if (key == MtcConfCapacityKey && value.isNumber())
            props["capacity"] = String(std::max(value.asInt(), SmallestCapacity));
        else if (key == MtcConfViewModeKey && value.isNumber())
            takeChoice(props[kRseConfViewModeKey], value, {1, 2});
        else if (key == MtcConfQualityGradeKey && value.isNumber())
            takeChoice(props[kRseConfQualityGradeKey], value, {0, 1, 2});
        else if (key == MtcConfVideoSquareKey && value.isNumber())
            props[kRseConfSquareKey] = value.asInt() != 0 ? "1" : "0";
        else if (key == MtcConfDataKey && !text.empty())
            props["userdata"] = text;
        else if (key == MtcConfPasswordKey && !text.empty())
            props[kRseConfPwdKey] = text;
        else if (key == MtcConfCdnPushAddressKey && value.isString())
            props["cdnaddr"] = text;
        else if (key == MtcConfCdnPictureSizeKey && value.isNumber())
            takeChoice(props["cdnpicsize"], value, {256, 512, 768, 1024});
        else if (key == MtcConfCdnViewModeKey && value.isNumber())
            takeChoice(props["cdnviewmode"], value, {1, 2, 3});
    }
}

std::string describe(const StrStrMap& props) {
    std::string text;
    for (const auto& [key, value] : props)
        text += (text.empty() ? "" : ", ") + key.str() + "=" + (rse::isSecret(key.view()) ? HiddenSecret : value.str());
    return text;
}

void onCreated(uintptr_t cookie, StrStrMap props, int result, const Reply& reply) {
    long long number = 0;
    if (VYX::VYXEAgent::create_end(result, reply, number, props[kRseConfRoomIdKey], props[kRseConfAgentKey])) {
        props[kRseConfNumberKey] = String(number);
        if (const auto uri = Rse_ConfUri(props)) {
            Rsd_EnbLeaveNtfnM(MtcConfCreateOkNotification, cookie,
                              Json::object({{MtcConfUriKey, *uri},
                                            {MtcConfNumberKey, number},
                                            {MtcConfIsVideoKey, props[kRseConfVideoKey] == "1"}}));
            return;
        }
        mtcLog.error("MtcConfCreateCallback no conf uri protocol.");
    }
    Rsd_EnbLeaveNtfn(MtcConfCreateDidFailNotification, cookie);
}

Json describeFound(StrStrMap props, int64_t number) {
    Json info;
    props[kRseConfNumberKey] = String(number);
    if (const auto uri = Rse_ConfUri(props))
        info.set(MtcConfUriKey, *uri);
    else
        mtcLog.warn("MtcConfQueryCallback invalid conf uri protocol.");
    info.set(MtcConfNumberKey, number);
    info.set(MtcConfCapacityKey, props["capacity"].toLong(0));
    info.set(MtcConfTitleKey, props[kRseConfTitleKey].str());
    info.set(MtcConfIsVideoKey, props[kRseConfVideoKey] == "1");
    if (props.contains("start"))
        info.set(MtcConfStartTimeKey, props["start"].toLong(0));
    if (props.contains("duration"))
        info.set(MtcConfDurationKey, props["duration"].toLong(0));
    return info;
}

void onQueried(uintptr_t cookie, int64_t number, int result, const Reply& reply) {
    String roomId;
    String agent;
    StrStrMap props;
    if (VYX::VYXEAgent::query_end(result, reply, roomId, agent, props)) {
        props[kRseConfRoomIdKey] = roomId;
        props[kRseConfAgentKey] = agent;
        Rsd_EnbLeaveNtfnM(MtcConfQueryOkNotification, cookie, describeFound(props, number));
        return;
    }
    mtcLog.error("MtcConfQuery Failed Reason: %s.", props["reason"].c_str());
    const int reason = props["reason"] == "not-exist" ? MTC_CONF_REASON_NOT_EXIST : MTC_CONF_REASON_OTHER;
    Rsd_EnbLeaveNtfn(MtcConfQueryDidFailNotification, cookie, Json::object({{MtcConfReasonKey, reason}}));
}

} // namespace

int Mtc_ConfCreate(uintptr_t cookie, const std::string& title, bool isVideo, const std::string& parameters) {
    return Mtc_ConfCreateX(cookie, title, std::nullopt, isVideo, parameters);
}

int Mtc_ConfCreateX(uintptr_t cookie, const std::string& title, const std::optional<std::string>& password,
                    bool isVideo, const std::string& parameters) {
    const std::shared_ptr agent = Arc_AcGetAgent(ArcRoomEntry);
    if (!agent)
        return mtcLog.failure("ConfCreate create agent.");
    StrStrMap props{{kRseConfPwdKey, password.value_or(rse::defaultPassword())},
                    {kRseConfTitleKey, title},
                    {kRseConfVideoKey, isVideo ? "1" : "0"},
                    {"capacity", String(SmallestCapacity)},
                    {kRseConfViewModeKey, "1"},
                    {kRseConfQualityGradeKey, "0"},
                    {kRseConfSquareKey, "0"}};
    if (!parameters.empty()) {
        const auto parsed = Json::parse(parameters);
        if (!parsed)
            return mtcLog.failure("ConfCreate invalid parm <%s>", HiddenSecret);
        mtcLog.info("ConfCreate pcParm=%s.", rse::withoutSecrets(*parsed).print().c_str());
        Mtc_ConfCreateParseParm(props, *parsed);
    }
    mtcLog.info("ConfCreate %s", describe(props).c_str());
    agent->create_begin(completion(Rsd_Lifetime(), agent, std::bind_front(onCreated, cookie, props)), {}, props);
    return ZOS_OK;
}

int Mtc_ConfQuery(uintptr_t cookie, int64_t number) {
    const std::shared_ptr agent = Arc_AcGetAgent(ArcRoomEntry);
    if (!agent)
        return mtcLog.failure("ConfCreate create agent.");
    agent->query_begin(completion(Rsd_Lifetime(), agent, std::bind_front(onQueried, cookie, number)), number);
    mtcLog.info("ConfQuery <%lld>.", static_cast<long long>(number));
    return ZOS_OK;
}
