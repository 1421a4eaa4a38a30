#pragma once

#include "rtc/src/toolbox/Bytes.h"
#include "rtc/src/util/Json.h"

/// Tells the cloud how to reach this device by push notification, and wakes the client when one has come.
class MtcPushManager {
public:
    MtcPushManager() = delete;

    /// At launch, with the push notification that launched the app, if any.
    static void SetUpWithOption(const std::optional<rtc::Json>& remoteNotification);
    static void RegisterForRemoteNotificationsTypes(uint32_t types);
    static void RegisterDeviceToken(rtc::ByteSpan token);
    static void HandleRemoteNotifications(const std::optional<rtc::Json>& userInfo);

    /// What a push of that type is to say, and for how many seconds it is worth delivering. Without a token it is kept
    /// until there is one.
    static bool SetPayload(const std::string& payload, int expiration, const std::string& type);
    static bool SetPayloadForCall(const std::string& payload, int expiration);
    static bool SetPayloadForImText(const std::string& payload, int expiration);
    static bool SetPayloadForImFile(const std::string& payload, int expiration);
    static bool SetPayloadForImImage(const std::string& payload, int expiration);
    static bool SetPayloadForImVoice(const std::string& payload, int expiration);
    static bool SetPayloadForImVideo(const std::string& payload, int expiration);
};
