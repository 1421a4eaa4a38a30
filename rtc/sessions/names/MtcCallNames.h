#pragma once

#include <cstdint>

// What one-to-one calls say to the app. Every notification has MtcCallIdKey. Each name is one object in the whole
// program, because the dispatcher finds its subscribers by the name's address.

/// MtcUserDataKey, MtcCallServerUserDataKey and MtcCallUserDataParmKey, as far as the invitation has them
inline constexpr char MtcCallIncomingNotification[] = "MtcCallIncomingNotification";
/// MtcCallUserDataParmKey, MtcCallIsVideoKey
inline constexpr char MtcCallReferInNotification[] = "MtcCallReferInNotification";
/// MtcCallAlertTypeKey
inline constexpr char MtcCallAlertedNotification[] = "MtcCallAlertedNotification";
inline constexpr char MtcCallAnsweringNotification[] = "MtcCallAnsweringNotification";
inline constexpr char MtcCallConnectingNotification[] = "MtcCallConnectingNotification";
inline constexpr char MtcCallTalkingNotification[] = "MtcCallTalkingNotification";
/// MtcCallStatusCodeKey and, if there is one, MtcCallDescriptionKey
inline constexpr char MtcCallTermedNotification[] = "MtcCallTermedNotification";

// What an update has asked for, or changed.
inline constexpr char MtcCallAddAudioRequestNotification[] = "MtcCallAddAudioRequestNotification";
inline constexpr char MtcCallAddVideoRequestNotification[] = "MtcCallAddVideoRequestNotification";
inline constexpr char MtcCallAddAudioOkNotification[] = "MtcCallAddAudioOkNotification";
inline constexpr char MtcCallRmvAudioOkNotification[] = "MtcCallRmvAudioOkNotification";
inline constexpr char MtcCallAddVideoOkNotification[] = "MtcCallAddVideoOkNotification";
inline constexpr char MtcCallRmvVideoOkNotification[] = "MtcCallRmvVideoOkNotification";

/// MtcCallBodyKey
inline constexpr char MtcCallInfoReceivedNotification[] = "MtcCallInfoReceivedNotification";
/// MtcCallDataNameKey and, if there is one, MtcCallDataValueKey
inline constexpr char MtcCallStreamDataReceivedNotification[] = "MtcCallStreamDataReceivedNotification";
/// MtcCallFileNameKey (the sender's), MtcCallFilePathKey (ours), MtcUserDataKey
inline constexpr char MtcCallStreamFileReceivedNotification[] = "MtcCallStreamFileReceivedNotification";

/// MtcCallIsVideoKey, MtcCallIsSendKey, MtcCallNetworkStatusKey: -3 when nothing arrives, else -2 (very bad) to 2
inline constexpr char MtcCallNetworkStatusChangedNotification[] = "MtcCallNetworkStatusChangedNotification";
/// MtcCallVideoStatusKey
inline constexpr char MtcCallVideoReceiveStatusChangedNotification[] = "MtcCallVideoReceiveStatusChangedNotification";
/// MtcCallSendAdviceKey
inline constexpr char MtcCallVideoSendAdviceChangedNotification[] = "MtcCallVideoSendAdviceChangedNotification";
/// MtcCallImageTimeStampKey
inline constexpr char MtcCallReceivedMangifiedImageNotification[] = "MtcCallReceivedMangifiedImageNotification";

// These follow a user's dialling, hanging up, holding or replacing, none of which the client API offers.
inline constexpr char MtcCallOutgoingNotification[] = "MtcCallOutgoingNotification";
inline constexpr char MtcCallErrorNotification[] = "MtcCallErrorNotification";
inline constexpr char MtcCallDidTermNotification[] = "MtcCallDidTermNotification";
inline constexpr char MtcCallUnholdOkNotification[] = "MtcCallUnholdOkNotification";
inline constexpr char MtcCallUnheldNotification[] = "MtcCallUnheldNotification";
inline constexpr char MtcCallReplaceOkNotification[] = "MtcCallReplaceOkNotification";
inline constexpr char MtcCallReplaceFailedNotification[] = "MtcCallReplaceFailedNotification";

inline constexpr char MtcCallIdKey[] = "MtcCallIdKey";
inline constexpr char MtcUserDataKey[] = "MtcUserDataKey";
inline constexpr char MtcCallServerUserDataKey[] = "MtcCallServerUserDataKey";
inline constexpr char MtcCallUserDataParmKey[] = "MtcCallUserDataParmKey";
inline constexpr char MtcCallIsVideoKey[] = "MtcCallIsVideoKey";
inline constexpr char MtcCallIsSendKey[] = "MtcCallIsSendKey";
inline constexpr char MtcCallAlertTypeKey[] = "MtcCallAlertTypeKey";
inline constexpr char MtcCallStatusCodeKey[] = "MtcCallStatusCodeKey";
inline constexpr char MtcCallDescriptionKey[] = "MtcCallDescriptionKey";
inline constexpr char MtcCallBodyKey[] = "MtcCallBodyKey";
inline constexpr char MtcCallDataNameKey[] = "MtcCallDataNameKey";
inline constexpr char MtcCallDataValueKey[] = "MtcCallDataValueKey";
inline constexpr char MtcCallFileNameKey[] = "MtcCallFileNameKey";
inline constexpr char MtcCallFilePathKey[] = "MtcCallFilePathKey";
inline constexpr char MtcCallNetworkStatusKey[] = "MtcCallNetworkStatusKey";
inline constexpr char MtcCallVideoStatusKey[] = "MtcCallVideoStatusKey";
inline constexpr char MtcCallSendAdviceKey[] = "MtcCallSendAdviceKey";
inline constexpr char MtcCallImageTimeStampKey[] = "MtcCallImageTimeStampKey";

/// A call's id towards the app. The server knows the call by another.
using MTC_CALL_ID = uint32_t;

/// Why a call has ended. The server may pass on any other number of the peer's.
enum MTC_CALL_STATUS : int {
    MTC_CALL_NORMAL = 1000,
    MTC_CALL_TIMEOUT = 1100,
    MTC_CALL_USER_OFFLINE = 1101,
    MTC_CALL_NOT_FOUND = 1102,
    MTC_CALL_CROSSED = 1109, ///< given up for the peer's call to us
    MTC_CALL_SERVER_TERMINATED = 1110,
    MTC_CALL_NEGOTIATION_FAILED = 1204,
    MTC_CALL_NOT_ANSWERABLE = 1205,
    MTC_CALL_ANSWER_FAILED = 1207,
    MTC_CALL_ERROR = 1211,
    MTC_CALL_PEER_ERROR = 1212, ///< the peer's MTC_CALL_ERROR
    MTC_CALL_MEDIA_FAILED = 1213,
    MTC_CALL_TOO_LONG = 1215,
    MTC_CALL_ACCOUNT_SERVICE_FAILED = 1300,
    MTC_CALL_PEER_UNREACHABLE = 1400,
    MTC_CALL_SERVER_BUSY = 1401,
    MTC_CALL_SERVER_ERROR = 1402,
    MTC_CALL_NO_ENDPOINT = 1500,
};

enum MTC_CALL_ALERT : int {
    MTC_CALL_ALERT_RING = 2001,
    MTC_CALL_ALERT_QUEUED = 2002,
    MTC_CALL_ALERT_IN_PROGRESS = 2003,
};

enum MTC_CALL_VIDEO_STATUS : uint32_t {
    MTC_CALL_VIDEO_NORMAL = 0x6E726D6C, ///< "nrml"
    MTC_CALL_VIDEO_POOR = 0x70716F73,   ///< "pqos"
};
