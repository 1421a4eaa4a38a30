#pragma once

#include <cstdint>
#include <string>

// What the client API offers besides login and conferences: messages, buddies, documents and log archives. For the main
// thread. Results arrive as notifications.

// Instant messages arrive while the user is logged in, in order and once each. Each has MtcImUserUriKey (its author)
// and MtcImMsgIdKey, and may have MtcImDisplayNameKey and MtcImUserDataKey.

/// MtcImTextKey
inline constexpr char MtcImTextDidReceiveNotification[] = "MtcImTextDidReceiveNotification";
/// MtcImInfoTypeKey, MtcImInfoContentKey
inline constexpr char MtcImInfoDidReceiveNotification[] = "MtcImInfoDidReceiveNotification";
/// MtcImFileTypeKey, MtcImFileNameKey, MtcImFileUriKey, and perhaps MtcImThumbFileUriKey and MtcImTitleKey
inline constexpr char MtcImFileDidReceiveNotification[] = "MtcImFileDidReceiveNotification";

enum MTC_IM_FILE_TYPE {
    MTC_IM_FILE_OTHER = 41,
    MTC_IM_FILE_IMAGE = 42,
    MTC_IM_FILE_VOICE = 43,
    MTC_IM_FILE_VIDEO = 44
};

inline constexpr char MtcImDisplayNameKey[] = "MtcImDisplayNameKey";
inline constexpr char MtcImFileNameKey[] = "MtcImFileNameKey";
inline constexpr char MtcImFileTypeKey[] = "MtcImFileTypeKey";
inline constexpr char MtcImFileUriKey[] = "MtcImFileUriKey";
inline constexpr char MtcImInfoContentKey[] = "MtcImInfoContentKey";
inline constexpr char MtcImInfoTypeKey[] = "MtcImInfoTypeKey";
inline constexpr char MtcImMsgIdKey[] = "MtcImMsgIdKey";
inline constexpr char MtcImTextKey[] = "MtcImTextKey";
inline constexpr char MtcImThumbFileUriKey[] = "MtcImThumbFileUriKey";
inline constexpr char MtcImTitleKey[] = "MtcImTitleKey";
inline constexpr char MtcImUserDataKey[] = "MtcImUserDataKey";
inline constexpr char MtcImUserUriKey[] = "MtcImUserUriKey";

/// The service has converted the shared document "Id", or has failed to.
inline constexpr char MtcDsrConvertOkNotification[] = "MtcDsrConvertOkNotification";
inline constexpr char MtcDsrConvertDidFailNotification[] = "MtcDsrConvertDidFailNotification";

/// Answered by MtcBuddyQueryLoginPropertiesOkNotification or its counterpart. Their "Status" is 0 for an unknown user,
/// 1 for one who is offline, 2 for one who can be reached by push, and 3 for one who is online.
int Mtc_BuddyQueryLoginProperties(uintptr_t cookie, const std::string& userUri);

inline constexpr char MtcAcvCommitOkNotification[] = "MtcAcvCommitOkNotification";
inline constexpr char MtcAcvCommitDidFailNotification[] = "MtcAcvCommitDidFailNotification";

/// Posts a form to the log server over HTTPS. `json` may have "Memo", "DeviceId", and "Paths" (files and folders) to be
/// packed under "ArchiveName". It is refused within two minutes of the last commit, unless "Enforced" is true.
int Mtc_AcvCommitJ(uintptr_t cookie, const std::string& json);
