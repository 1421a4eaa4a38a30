#include "rtc/mtc/MtcPushManager.h"

#include "rtc/mtc/MtcLogin.h"
#include "rtc/mtc/api/Environment.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/src/notify/NotificationCenter.h"
#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/toolbox/Text.h"
#include "rtc/src/zos/Task.h"

#include <map>

using namespace rtc;

namespace {

struct PushSettings {
    /// In upper-case hexadecimal; empty until there is one.
    std::string token;
    /// The JSON text for each type.
    std::map<std::string, std::string> payloads;
    /// The token usually comes at launch, when there is no client yet to take it.
    NotificationCenter::Observation login =
        NotificationCenter::shared().observe(MtcLoginOkNotification, [this](const Notification&) { send(); });

    void send() const {
        if (token.empty())
            return;
        const std::string& appId = mtc::environment().host.bundleId;
        Mtc_CliSetPushParm(Json::object({{"Notify.APNS.AppId", appId}, {"Notify.APNS.Token", token}}).print());
        for (const auto& [type, json] : payloads)
            Mtc_CliSetPushParm(json);
    }
};

void cancelLocalNotifications() {
    if (const auto& cancel = mtc::environment().host.cancelLocalNotifications)
        cancel();
}

} // namespace

void MtcPushManager::SetUpWithOption(const std::optional<Json>& remoteNotification) {
    if (!remoteNotification)
        return;
    mtc::printToConsole("remoteNotification:" + remoteNotification->print());
    Zos_ModPerform(ZOS_TASK_MAIN, cancelLocalNotifications);
}

void MtcPushManager::RegisterForRemoteNotificationsTypes(uint32_t types) {
    if (const auto& request = mtc::environment().host.registerForRemoteNotifications)
        request(types);
}

void MtcPushManager::RegisterDeviceToken(ByteSpan token) {
    mtc::printToConsole(std::string("my token is:") + HiddenSecret);
    auto& settings = immortal<PushSettings>();
    const std::string text = toUpper(toHex(token));
    if (std::exchange(settings.token, text) != text)
        settings.send();
}

void MtcPushManager::HandleRemoteNotifications(const std::optional<Json>& userInfo) {
    const auto& isInBackground = mtc::environment().host.isInBackground;
    const std::string state = isInBackground && isInBackground() ? "2" : "0";
    mtc::printToConsole("applicationState:" + state + (userInfo ? " userInfo:" + userInfo->print() : ""));
    cancelLocalNotifications();
    Zos_ModPerform(ZOS_TASK_MAIN, Mtc_CliRefresh);
}

bool MtcPushManager::SetPayload(const std::string& payload, int expiration, const std::string& type) {
    auto& settings = immortal<PushSettings>();
    const std::string prefix = "Notify.APNS." + type;
    const std::string& json = settings.payloads[type] =
        Json::object({{prefix + ".Payload", payload}, {prefix + ".Expiration", std::to_string(expiration)}}).print();
    return settings.token.empty() || Mtc_CliSetPushParm(json) == ZOS_OK;
}

bool MtcPushManager::SetPayloadForCall(const std::string& payload, int expiration) {
    return SetPayload(payload, expiration, "Invite");
}

bool MtcPushManager::SetPayloadForImText(const std::string& payload, int expiration) {
    return SetPayload(payload, expiration, "Message.Text");
}

bool MtcPushManager::SetPayloadForImFile(const std::string& payload, int expiration) {
    return SetPayload(payload, expiration, "Message.File");
}

bool MtcPushManager::SetPayloadForImImage(const std::string& payload, int expiration) {
    return SetPayload(payload, expiration, "Message.File.Image");
}

bool MtcPushManager::SetPayloadForImVoice(const std::string& payload, int expiration) {
    return SetPayload(payload, expiration, "Message.File.Voice");
}

bool MtcPushManager::SetPayloadForImVideo(const std::string& payload, int expiration) {
    return SetPayload(payload, expiration, "Message.File.Video");
}
