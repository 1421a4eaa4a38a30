#include "rtc/mtc/MtcConf.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/names/UserUri.h"
#include "rtc/sessions/rse/RseConfApi.h"

using namespace rtc;

namespace {

/// Owner, sender and player.
constexpr int OwnRoles = 7;

uint32_t numberOf(const Json& parameters, const char* key) {
    return uint32_t(parameters[key].asInt());
}

int forward(MTC_CONF_ID id, const std::string& name, const Json& parameters) {
    const std::string uri = parameters[MtcConfUserUriKey].asString();
    if (!Mtc_UserParseUri(uri))
        return mtcLog.failure("ConfCommand <%s> invalid <%s>.", name.c_str(), uri.c_str());
    const uint32_t media = numberOf(parameters, MtcConfMediaOptionKey);
    return name == MtcConfCmdStartForward ? Rse_ConfStartForward(id, uri, media) : Rse_ConfStopForward(id, uri, media);
}

int requestVideo(MTC_CONF_ID id, const Json& parameters) {
    const Json& uri = parameters[MtcConfUserUriKey];
    const Json& tag = parameters[MtcConfRenderTagKey];
    if (!uri.isString())
        return mtcLog.failure("ConfCommand <%s> null video Uri.", MtcConfCmdRequestVideo);
    return Rse_ConfRequestVideo(id, uri.asString(), numberOf(parameters, MtcConfPictureSizeKey),
                                numberOf(parameters, MtcConfFrameRateKey),
                                tag.isString() ? std::optional(tag.asString()) : std::nullopt);
}

int invite(MTC_CONF_ID id, const Json& parameters) {
    std::vector<std::string> users;
    for (const Json& item : parameters.items()) {
        const std::string& uri = users.emplace_back(item.asString());
        if (!Mtc_UserParseUri(uri))
            return mtcLog.failure("ConfCommand InviteUser parse <%s>.", uri.c_str());
        mtcLog.info("ConfCommand InviteUser <%s>.", uri.c_str());
    }
    return Rse_ConfInvite(id, users);
}

} // namespace

MTC_CONF_ID Mtc_ConfJoin(const std::string& uri, uintptr_t cookie, const std::string& password) {
    return Rse_ConfJoin(uri, cookie, "", OwnRoles, password);
}

int Mtc_ConfLeave(MTC_CONF_ID id) {
    return Rse_ConfLeave(id);
}

int Mtc_ConfSetCapture(MTC_CONF_ID id, const std::string& capture) {
    return Rse_ConfSetCapture(id, capture);
}

int Mtc_ConfStartMedia(MTC_CONF_ID id, uint32_t media) {
    return Rse_ConfStartMedia(id, media);
}

int Mtc_ConfStopMedia(MTC_CONF_ID id, uint32_t media) {
    return Rse_ConfStopMedia(id, media);
}

int Mtc_ConfStartCdn(MTC_CONF_ID id) {
    return Rse_ConfStartCdn(id);
}

int Mtc_ConfCommand(MTC_CONF_ID id, std::string_view command, const std::string& text) {
    const std::string name(command);
    const auto parameters = Json::parse(text);
    if (!parameters)
        return mtcLog.failure("ConfCommand <%s> invalid parm <%s>", name.c_str(), text.c_str());
    if (name == MtcConfCmdStartForward || name == MtcConfCmdStopForward)
        return forward(id, name, *parameters);
    if (name == MtcConfCmdRequestVideo)
        return requestVideo(id, *parameters);
    if (name == MtcConfCmdChangeTitle)
        return Rse_ConfSetTitle(id, (*parameters)[MtcConfTitleKey].asString());
    if (name == MtcConfCmdInviteUsers)
        return invite(id, *parameters);
    if (name == MtcConfCmdSetPartpProp)
        return Rse_ConfSetPartpProp(id, *parameters);
    return mtcLog.failure("ConfCommand unknown <%s>.", name.c_str());
}

std::optional<std::string> Mtc_ConfGetProp(MTC_CONF_ID id, std::string_view name) {
    if (name == MtcConfUriKey)
        return Rse_ConfGetUri(id);
    if (name == MtcConfScreenUriProp)
        return Rse_ConfGetScreenUri(id);
    if (name == MtcConfDeliveryUriProp)
        return Rse_ConfGetDeliveryUri(id);
    if (name == MtcConfDataKey || name == MtcDsrUriKey || name == MtcDsrPageIdKey)
        return Rse_ConfGetProp(id, std::string(name));
    return Rse_ConfGetInfo(id, std::string(name));
}
