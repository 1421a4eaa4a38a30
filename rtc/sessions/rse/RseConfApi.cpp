#include "rtc/sessions/rse/RseConfApi.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rse/Rse.h"
#include "rtc/sessions/rse/conference/Conferences.h"

using namespace rtc;
using Lumarc::RseConf;

namespace {

constexpr uint32_t LargestPicture = 1024;
constexpr uint32_t HighestFrameRate = 30;

std::shared_ptr<RseConf> find(MTC_CONF_ID id, const char* step, uint32_t logLevel = ZOS_LOG_ERROR) {
    const auto env = Rse_EnvLocate();
    const auto conference = env ? env->conferences->find(id) : nullptr;
    if (!conference)
        rseLog.print(logLevel, "%s invalid <%u>.", step, id);
    return conference;
}

} // namespace

MTC_CONF_ID Rse_ConfJoin(const std::string& uri, uintptr_t cookie, const std::string& nickname, int roles,
                         const std::string& password) {
    if (const auto env = Rse_EnvLocate())
        return env->conferences->join(uri, {cookie, nickname, roles, password});
    rseLog.error("ConfJoin allocate.");
    return MTC_CONF_NONE;
}

int Rse_ConfLeave(MTC_CONF_ID id) {
    const auto conference = find(id, "ConfLeave", ZOS_LOG_DEBUG);
    return conference ? conference->Leave() : ZOS_FAILED;
}

int Rse_ConfInvite(MTC_CONF_ID id, const std::vector<std::string>& userUris) {
    const auto conference = find(id, "ConfInvite");
    return conference ? conference->Invite(userUris) : ZOS_FAILED;
}

int Rse_ConfSetPartpProp(MTC_CONF_ID id, const Json& properties) {
    const auto conference = find(id, "ConfInvite");
    return conference ? conference->SetPartpProp(properties) : ZOS_FAILED;
}

int Rse_ConfStartMedia(MTC_CONF_ID id, uint32_t media) {
    const auto conference = find(id, "ConfStartMedia");
    return conference ? conference->StartMedia(media) : ZOS_FAILED;
}

int Rse_ConfStopMedia(MTC_CONF_ID id, uint32_t media) {
    const auto conference = find(id, "ConfStopMedia");
    return conference ? conference->StopMedia(media) : ZOS_FAILED;
}

int Rse_ConfStartForward(MTC_CONF_ID id, const std::string& userUri, uint32_t media) {
    const auto conference = find(id, "ConfStartForward");
    return conference ? conference->StartForward(userUri, media) : ZOS_FAILED;
}

int Rse_ConfStopForward(MTC_CONF_ID id, const std::string& userUri, uint32_t media) {
    const auto conference = find(id, "ConfStopForward");
    return conference ? conference->StopForward(userUri, media) : ZOS_FAILED;
}

int Rse_ConfStartCdn(MTC_CONF_ID id) {
    const auto conference = find(id, "Rse_ConfStartCdn");
    return conference ? conference->StartDeliveryPush() : ZOS_FAILED;
}

int Rse_ConfSetTitle(MTC_CONF_ID id, const std::string& title) {
    rseLog.info("ConfSetTitle conf<%u> <%s>.", id, title.c_str());
    const auto conference = find(id, "ConfSetTitle");
    return conference ? conference->SetTitle(title) : ZOS_FAILED;
}

int Rse_ConfRequestVideo(MTC_CONF_ID id, const std::string& videoUri, uint32_t pictureSize, uint32_t frameRate,
                         const std::optional<std::string>& renderTag) {
    if (pictureSize > LargestPicture)
        return rseLog.failure("ConfRequestVideo invalid ps %u.", pictureSize);
    if (frameRate == 0 || frameRate > HighestFrameRate)
        return rseLog.failure("ConfRequestVideo invalid fs %u.", frameRate);
    rseLog.info("ConfRequestVideo conf<%u> <%s> ps:%u fr:%u.", id, videoUri.c_str(), pictureSize, frameRate);
    const auto conference = find(id, "ConfRequestVideo");
    return conference ? conference->RequestVideo(videoUri, pictureSize, frameRate, renderTag) : ZOS_FAILED;
}

int Rse_ConfSetCapture(MTC_CONF_ID id, const std::string& capture) {
    const auto conference = find(id, "ConfSetCapture");
    return conference ? conference->SetCapture(capture) : ZOS_FAILED;
}

std::optional<std::string> Rse_ConfGetInfo(MTC_CONF_ID id, const std::string& key) {
    const auto conference = find(id, "ConfGetInfo");
    return conference ? conference->info(key) : std::nullopt;
}

std::optional<std::string> Rse_ConfGetUri(MTC_CONF_ID id) {
    const auto conference = find(id, "ConfGetUri");
    return conference ? std::optional(conference->uri()) : std::nullopt;
}

std::optional<std::string> Rse_ConfGetScreenUri(MTC_CONF_ID id) {
    const auto conference = find(id, "Rse_ConfGetScreenUri");
    return conference ? std::optional(conference->roomId()) : std::nullopt;
}

std::optional<std::string> Rse_ConfGetDeliveryUri(MTC_CONF_ID id) {
    const auto conference = find(id, "Rse_ConfGetDeliveryUri");
    return conference ? std::optional(conference->deliveryUri()) : std::nullopt;
}

std::optional<std::string> Rse_ConfGetProp(MTC_CONF_ID id, const std::string& name) {
    const auto conference = find(id, "Rse_ConfGetProp");
    return conference ? conference->roomProperty(name) : std::nullopt;
}
