#pragma once

#include <cstdint>

// What conferences say to the app, and the app to them. Each name is one object in the whole program, because the
// dispatcher finds its subscribers by the name's address.

/// MtcConfUriKey, MtcConfNumberKey, MtcConfIsVideoKey
inline constexpr char MtcConfCreateOkNotification[] = "MtcConfCreateOkNotification";
inline constexpr char MtcConfCreateDidFailNotification[] = "MtcConfCreateDidFailNotification";
/// The same, with MtcConfTitleKey, MtcConfCapacityKey and, if known, MtcConfStartTimeKey and MtcConfDurationKey
inline constexpr char MtcConfQueryOkNotification[] = "MtcConfQueryOkNotification";
/// MtcConfReasonKey
inline constexpr char MtcConfQueryDidFailNotification[] = "MtcConfQueryDidFailNotification";

// These have the cookie of the join, MtcConfIdKey and MtcConfNumberKey.

/// MtcConfUriKey, MtcConfPartpLstKey (ourselves included), the room's properties and its view settings
inline constexpr char MtcConfJoinOkNotification[] = "MtcConfJoinOkNotification";
/// These three have MtcConfEventKey and MtcConfReasonKey.
inline constexpr char MtcConfJoinDidFailNotification[] = "MtcConfJoinDidFailNotification";
inline constexpr char MtcConfDidLeaveNotification[] = "MtcConfDidLeaveNotification";
inline constexpr char MtcConfErrorNotification[] = "MtcConfErrorNotification";
/// These two have a participant's MtcConfUserUriKey, MtcConfStateKey, MtcConfRoleKey and MtcConfDisplayNameKey.
inline constexpr char MtcConfJoinedNotification[] = "MtcConfJoinedNotification";
inline constexpr char MtcConfParticipantChangedNotification[] = "MtcConfParticipantChangedNotification";
/// MtcConfUserUriKey
inline constexpr char MtcConfLeavedNotification[] = "MtcConfLeavedNotification";
/// MtcConfUserUriKey, MtcConfTextKey
inline constexpr char MtcConfTextReceivedNotification[] = "MtcConfTextReceivedNotification";
/// MtcConfUserUriKey, MtcConfDataTypeKey, MtcConfDataContentKey
inline constexpr char MtcConfDataReceivedNotification[] = "MtcConfDataReceivedNotification";
/// Those of MtcConfTitleKey, MtcConfScreenUserKey, MtcConfDataKey, MtcDsrUriKey and MtcDsrPageIdKey that have changed
inline constexpr char MtcConfPropertyChangedNotfication[] = "MtcConfPropertyChangedNotfication";
/// MtcConfPartpVolumeLstKey: an array of MtcConfUserUriKey with MtcConfVolumeKey (0 to 100)
inline constexpr char MtcConfVolumeChangedNotification[] = "MtcConfVolumeChangedNotification";
/// MtcConfPartpVideoStateLstKey: an array of MtcConfUserUriKey with MtcConfVideoStateKey; MtcConfScreenStateKey
inline constexpr char MtcConfRenderChangedNotification[] = "MtcConfRenderChangedNotification";
/// MtcConfPartpVideoTagLstKey: an array of MtcConfUserUriKey with MtcConfRenderTagKey
inline constexpr char MtcConfRenderTagChangedNotification[] = "MtcConfRenderTagChangedNotification";

// Invitations have no cookie. They have MtcConfUriKey, MtcConfNumberKey, and the other party as MtcConfUserUriKey.

inline constexpr char MtcConfInviteOkNotification[] = "MtcConfInviteOkNotification";
inline constexpr char MtcConfInviteDidFailNotification[] = "MtcConfInviteDidFailNotification";
inline constexpr char MtcConfInviteReceivedNotification[] = "MtcConfInviteReceivedNotification";
inline constexpr char MtcConfCancelReceivedNotification[] = "MtcConfCancelReceivedNotification";

inline constexpr char MtcConfCapacityKey[] = "MtcConfCapacityKey";
inline constexpr char MtcConfCdnPictureSizeKey[] = "MtcConfCdnPictureSizeKey";
inline constexpr char MtcConfCdnPushAddressKey[] = "MtcConfCdnPushAddressKey";
inline constexpr char MtcConfCdnViewModeKey[] = "MtcConfCdnViewModeKey";
inline constexpr char MtcConfDataContentKey[] = "MtcConfDataContentKey";
inline constexpr char MtcConfDataKey[] = "MtcConfDataKey";
inline constexpr char MtcConfDataTypeKey[] = "MtcConfDataTypeKey";
inline constexpr char MtcConfDisplayNameKey[] = "MtcConfDisplayNameKey";
inline constexpr char MtcConfDurationKey[] = "MtcConfDurationKey";
inline constexpr char MtcConfEventKey[] = "MtcConfEventKey";
inline constexpr char MtcConfFrameRateKey[] = "MtcConfFrameRateKey";
inline constexpr char MtcConfIdKey[] = "MtcConfIdKey";
inline constexpr char MtcConfIsVideoKey[] = "MtcConfIsVideoKey";
inline constexpr char MtcConfMediaOptionKey[] = "MtcConfMediaOptionKey";
inline constexpr char MtcConfNumberKey[] = "MtcConfNumberKey";
inline constexpr char MtcConfPartpLstKey[] = "MtcConfPartpLstKey";
inline constexpr char MtcConfPartpVideoStateLstKey[] = "MtcConfPartpVideoStateLstKey";
inline constexpr char MtcConfPartpVideoTagLstKey[] = "MtcConfPartpVideoTagLstKey";
inline constexpr char MtcConfPartpVolumeLstKey[] = "MtcConfPartpVolumeLstKey";
inline constexpr char MtcConfPasswordKey[] = "MtcConfPasswordKey";
inline constexpr char MtcConfPictureSizeKey[] = "MtcConfPictureSizeKey";
inline constexpr char MtcConfQualityGradeKey[] = "MtcConfQualityGradeKey";
inline constexpr char MtcConfReasonKey[] = "MtcConfReasonKey";
inline constexpr char MtcConfRenderTagKey[] = "MtcConfRenderTagKey";
inline constexpr char MtcConfRoleKey[] = "MtcConfRoleKey";
inline constexpr char MtcConfRoleMaskKey[] = "MtcConfRoleMaskKey";
inline constexpr char MtcConfScreenStateKey[] = "MtcConfScreenStateKey";
inline constexpr char MtcConfScreenUserKey[] = "MtcConfScreenUserKey";
inline constexpr char MtcConfStartTimeKey[] = "MtcConfStartTimeKey";
inline constexpr char MtcConfStateKey[] = "MtcConfStateKey";
inline constexpr char MtcConfStateMaskKey[] = "MtcConfStateMaskKey";
inline constexpr char MtcConfTextKey[] = "MtcConfTextKey";
inline constexpr char MtcConfTimeRemainingKey[] = "MtcConfTimeRemainingKey";
inline constexpr char MtcConfTitleKey[] = "MtcConfTitleKey";
inline constexpr char MtcConfUriKey[] = "MtcConfUriKey";
inline constexpr char MtcConfUserUriKey[] = "MtcConfUserUriKey";
inline constexpr char MtcConfVideoSquareKey[] = "MtcConfVideoSquareKey";
inline constexpr char MtcConfVideoStateKey[] = "MtcConfVideoStateKey";
inline constexpr char MtcConfViewModeKey[] = "MtcConfViewModeKey";
inline constexpr char MtcConfVolumeKey[] = "MtcConfVolumeKey";
inline constexpr char MtcDsrUriKey[] = "DSR.Uri";
inline constexpr char MtcDsrPageIdKey[] = "DSR.PageId";

// More names for Mtc_ConfGetProp.

inline constexpr char MtcConfScreenUriProp[] = "ScreenURI";
inline constexpr char MtcConfDeliveryUriProp[] = "DeliveryURI";

// The commands of Mtc_ConfCommand, with the members of their parameter.

/// Both take MtcConfUserUriKey and MtcConfMediaOptionKey.
inline constexpr char MtcConfCmdStartForward[] = "MtcConfCmdStartForward";
inline constexpr char MtcConfCmdStopForward[] = "MtcConfCmdStopForward";
/// MtcConfUserUriKey, MtcConfPictureSizeKey (up to 1024; 0 ends it), MtcConfFrameRateKey (1 to 30), MtcConfRenderTagKey
inline constexpr char MtcConfCmdRequestVideo[] = "MtcConfCmdRequestVideo";
/// MtcConfTitleKey
inline constexpr char MtcConfCmdChangeTitle[] = "MtcConfCmdChangeTitle";
/// The parameter is an array of user URIs.
inline constexpr char MtcConfCmdInviteUsers[] = "MtcConfCmdInviteUsers";
/// MtcConfPartpLstKey (else ourselves), MtcConfDisplayNameKey, MtcConfRoleKey and MtcConfStateKey with their masks
inline constexpr char MtcConfCmdSetPartpProp[] = "MtcConfCmdSetPartpProp";

using MTC_CONF_ID = uint32_t;
inline constexpr MTC_CONF_ID MTC_CONF_NONE = -1;

/// The bits of a media mask.
enum MTC_CONF_MEDIA : uint32_t {
    MTC_CONF_MEDIA_AUDIO = 1,
    MTC_CONF_MEDIA_VIDEO = 2,
    MTC_CONF_MEDIA_ALL = 3,
};

/// The bits of MtcConfStateKey.
enum MTC_CONF_STATE : uint32_t {
    MTC_CONF_STATE_FORWARD_VIDEO = 1, ///< the room passes this participant's picture on
    MTC_CONF_STATE_FORWARD_AUDIO = 2,
    MTC_CONF_STATE_SEND_VIDEO = 4,
    MTC_CONF_STATE_SEND_AUDIO = 8,
    MTC_CONF_STATE_DELIVERY_PUSH = 16,
};

/// MtcConfEventKey: the action that a result belongs to.
enum MTC_CONF_EVENT : int {
    MTC_CONF_EVENT_START_MEDIA = 1,
    MTC_CONF_EVENT_START_FORWARD = 3,
    MTC_CONF_EVENT_STOP_FORWARD = 4,
    MTC_CONF_EVENT_CHANGE_TITLE = 5,
    MTC_CONF_EVENT_INVITE = 7,
    MTC_CONF_EVENT_LEAVE = 9,
    MTC_CONF_EVENT_JOIN = 10,
};

/// MtcConfReasonKey
enum MTC_CONF_REASON : int {
    MTC_CONF_REASON_OTHER = 0,
    MTC_CONF_REASON_LEFT = 1,
    MTC_CONF_REASON_KICKED = 2,
    MTC_CONF_REASON_FAILED = 3,
    MTC_CONF_REASON_OFFLINE = 4,
    MTC_CONF_REASON_NO_ROOM = 5,
    MTC_CONF_REASON_INVALID = 6,
    MTC_CONF_REASON_TIMEOUT = 7,
    MTC_CONF_REASON_PASSWORD = 8,
    MTC_CONF_REASON_PERMISSION = 9,
    MTC_CONF_REASON_MEDIA = 10,
    MTC_CONF_REASON_DECLINED = 11, ///< also an invitation that was withdrawn
    MTC_CONF_REASON_ACCOUNT = 12,
    MTC_CONF_REASON_SERVER = 13,
    MTC_CONF_REASON_FULL = 14,
    MTC_CONF_REASON_OVER = 15,
    MTC_CONF_REASON_NOT_EXIST = 16, ///< of a query
};
