#pragma once

// What the login and the user's account say to the app. Each name is one object in the whole program, because the
// dispatcher finds its subscribers by the name's address.

inline constexpr char MtcLoginOkNotification[] = "MtcLoginOkNotification";
// When one of these three comes, the login state is idle again and the next login may follow. They have
// MtcCliStatusCodeKey when it is known; a failure of the user service has MtcUeReasonKey.
inline constexpr char MtcLoginDidFailNotification[] = "MtcLoginDidFailNotification";
/// As was asked for.
inline constexpr char MtcDidLogoutNotification[] = "MtcDidLogoutNotification";
/// By the server, such as for another device.
inline constexpr char MtcLogoutedNotification[] = "MtcLogoutedNotification";

// From the sign-in to the stack's own subscribers and to the bridge, which makes the four above of them.

inline constexpr char MtcCliServerLoginOkNotification[] = "MtcCliServerLoginOkNotification";
inline constexpr char MtcCliServerLoginDidFailNotification[] = "MtcCliServerLoginDidFailNotification";
inline constexpr char MtcCliServerDidLogoutNotification[] = "MtcCliServerDidLogoutNotification";
inline constexpr char MtcCliServerLogoutedNotification[] = "MtcCliServerLogoutedNotification";
inline constexpr char MtcUeCreateOkNotification[] = "MtcUeCreateOkNotification";
inline constexpr char MtcUeCreateDidFaillNotification[] = "MtcUeCreateDidFaillNotification";

/// MtcUeUriKey, MtcUeAuthNonceKey; to be answered with Mtc_UePromptAuthCode within a minute
inline constexpr char MtcUeAuthorizationRequireNotification[] = "MtcUeAuthorizationRequireNotification";
inline constexpr char MtcUeAuthorizationExpiredNotification[] = "MtcUeAuthorizationExpiredNotification";
inline constexpr char MtcUeAuthorizationRefreshOkNotification[] = "MtcUeAuthorizationRefreshOkNotification";
inline constexpr char MtcUeAuthorizationRefreshDidFailNotification[] = "MtcUeAuthorizationRefreshDidFailNotification";
/// MtcUePropertyNameKey
inline constexpr char MtcUeSetPropertyOkNotification[] = "MtcUeSetPropertyOkNotification";
inline constexpr char MtcUeSetPropertyDidFailNotification[] = "MtcUeSetPropertyDidFailNotification";
/// MtcUeIdTypeKey, MtcUeIdKey: that identity now belongs to another account
inline constexpr char MtcUeRelationshipReleasedNotification[] = "MtcUeRelationshipReleasedNotification";

/// MtcBuddyUriKey, "Status", and the members of the buddy's login information
inline constexpr char MtcBuddyQueryLoginPropertiesOkNotification[] = "MtcBuddyQueryLoginPropertiesOkNotification";
inline constexpr char MtcBuddyQueryLoginPropertiesDidFailNotification[] =
    "MtcBuddyQueryLoginPropertiesDidFailNotification";
/// MtcDiagExpiresTimeKey; the bridge answers it with a log archive, and the app never sees it.
inline constexpr char MtcDiagRequestReceivedNotification[] = "MtcDiagRequestReceivedNotification";

inline constexpr char MtcBuddyReasonKey[] = "MtcBuddyReasonKey";
inline constexpr char MtcBuddyUriKey[] = "MtcBuddyUriKey";
inline constexpr char MtcCliStatusCodeKey[] = "MtcCliStatusCodeKey";
inline constexpr char MtcDiagExpiresTimeKey[] = "MtcDiagExpiresTimeKey";
inline constexpr char MtcDiagIdKey[] = "MtcDiagIdKey";
inline constexpr char MtcDiagMethodKey[] = "MtcDiagMethodKey";
inline constexpr char MtcUeAuthNonceKey[] = "MtcUeAuthNonceKey";
inline constexpr char MtcUeIdKey[] = "MtcUeIdKey";
inline constexpr char MtcUeIdTypeKey[] = "MtcUeIdTypeKey";
inline constexpr char MtcUePropertyNameKey[] = "MtcUePropertyNameKey";
inline constexpr char MtcUeReasonKey[] = "MtcUeReasonKey";
inline constexpr char MtcUeUriKey[] = "MtcUeUriKey";

enum class MtcLoginState {
    Idle = 0,
    LoggingIn = 1,
    /// An attempt has failed. A change of network starts another; else the failure is told after 5 seconds.
    Waiting = 2,
    LoggedIn = 3,
    LoggingOut = 4,
};

/// MtcCliStatusCodeKey
enum MTC_CLI_STATUS : int {
    MTC_CLI_LOGGED_OUT = 0xE100,
    MTC_CLI_ERR_ACCOUNT = 0xE103, ///< or its password
    MTC_CLI_ERR_DOMAIN = 0xE104,
    MTC_CLI_ERR_SERVER_BUSY = 0xE106,
    MTC_CLI_ERR_NETWORK = 0xE10B,
    MTC_CLI_ERR_DISCONNECTED = 0xE10C, ///< by the server, or for another device
    MTC_CLI_ERR_SIGN_OUT = 0xE10E,     ///< the cloud could not be told of the logout
    MTC_CLI_ERR_OTHER = 0xE10F,
    MTC_CLI_ERR_GIVEN_UP = 0xE110, ///< the sign-in could not be sent, or was given up
    MTC_CLI_ERR_AUTH_CODE = 0xE112,
    MTC_CLI_ERR_APP_KEY = 0xE113,
};

/// MtcUeReasonKey
enum MTC_UE_REASON : int {
    MTC_UE_REASON_EXISTS = 0,
    MTC_UE_REASON_CODE_WRONG = 2,
    MTC_UE_REASON_CODE_EXPIRED = 3,
    MTC_UE_REASON_TOO_MANY_TRIES = 4,
    MTC_UE_REASON_BLOCKED = 5,
    MTC_UE_REASON_OTHER = 6,
    MTC_UE_REASON_NO_AGENT = 7,
    MTC_UE_REASON_NO_NONCE = 0xE111,
};
