#pragma once

#include "rtc/sessions/names/MtcConfNames.h"
#include "rtc/src/util/Result.h"

#include <optional>
#include <string>

// Conferences, for a user who is logged in. A `cookie` comes back as the object of the notifications. A request that
// was accepted ends in exactly one of its notifications, unless the login ends first.

/// `parameters` is empty or a JSON object, with MtcConfPasswordKey, MtcConfCapacityKey, MtcConfViewModeKey,
/// MtcConfQualityGradeKey, MtcConfVideoSquareKey, MtcConfDataKey and the three MtcConfCdn keys. Without a password the
/// room gets the default one (the setting "rtc.conference_password").
int Mtc_ConfCreate(uintptr_t cookie, const std::string& title, bool isVideo, const std::string& parameters = {});
int Mtc_ConfCreateX(uintptr_t cookie, const std::string& title, const std::optional<std::string>& password,
                    bool isVideo, const std::string& parameters = {});
/// Finds a conference's URI by its number.
int Mtc_ConfQuery(uintptr_t cookie, int64_t number);

/// MTC_CONF_NONE for a bad URI, and for a room that we are in and not leaving. With an empty `password` that of the
/// URI is used, or else the default one.
MTC_CONF_ID Mtc_ConfJoin(const std::string& uri, uintptr_t cookie, const std::string& password = {});
/// Ends in MtcConfDidLeaveNotification, also when the join was still under way. The id is worthless from now on, and
/// the room may be joined again at once.
int Mtc_ConfLeave(MTC_CONF_ID id);

/// A camera's id, or the path of a media file. Once joined.
int Mtc_ConfSetCapture(MTC_CONF_ID id, const std::string& capture);
/// `media` has the bits of MTC_CONF_MEDIA. The room's refusal to start is a MtcConfErrorNotification.
int Mtc_ConfStartMedia(MTC_CONF_ID id, uint32_t media);
int Mtc_ConfStopMedia(MTC_CONF_ID id, uint32_t media);
/// Has the delivery participant push the conference to the address that it was created with.
int Mtc_ConfStartCdn(MTC_CONF_ID id);

/// `name` is one of the MtcConfCmd names, `parameters` a JSON text. A participant's pictures go to the device layer
/// under its user URI. Everybody enters a room muted, and is heard once somebody has started to forward them.
int Mtc_ConfCommand(MTC_CONF_ID id, std::string_view name, const std::string& parameters);

/// MtcConfUriKey, MtcConfScreenUriProp, MtcConfDeliveryUriProp; the room's data MtcConfDataKey, MtcDsrUriKey and
/// MtcDsrPageIdKey; or MtcConfTitleKey, MtcConfNumberKey, MtcConfCapacityKey, MtcConfPasswordKey, MtcConfStartTimeKey
/// and MtcConfDurationKey, which are empty while they are not known.
std::optional<std::string> Mtc_ConfGetProp(MTC_CONF_ID id, std::string_view name);
