#pragma once

#include "rtc/sessions/names/MtcConfNames.h"
#include "rtc/src/util/Json.h"

// The conference enabler, as the client API calls it; rtc/mtc/MtcConf.h says what the functions promise. For the main
// thread. All of them fail for the id of a conference that is unknown or leaving.

/// An empty nickname stands for the id of our own user URI.
MTC_CONF_ID Rse_ConfJoin(const std::string& uri, uintptr_t cookie, const std::string& nickname, int roles,
                         const std::string& password);
int Rse_ConfLeave(MTC_CONF_ID id);
int Rse_ConfInvite(MTC_CONF_ID id, const std::vector<std::string>& userUris);

// These wait for the room to be joined, and for each other.

int Rse_ConfSetPartpProp(MTC_CONF_ID id, const rtc::Json& properties);
int Rse_ConfStartMedia(MTC_CONF_ID id, uint32_t media);
int Rse_ConfStopMedia(MTC_CONF_ID id, uint32_t media);
int Rse_ConfStartForward(MTC_CONF_ID id, const std::string& userUri, uint32_t media);
int Rse_ConfStopForward(MTC_CONF_ID id, const std::string& userUri, uint32_t media);
int Rse_ConfStartCdn(MTC_CONF_ID id);
int Rse_ConfSetTitle(MTC_CONF_ID id, const std::string& title);

// These act at once.

/// `videoUri` is a user's URI, or that of Rse_ConfGetScreenUri.
int Rse_ConfRequestVideo(MTC_CONF_ID id, const std::string& videoUri, uint32_t pictureSize, uint32_t frameRate,
                         const std::optional<std::string>& renderTag);
int Rse_ConfSetCapture(MTC_CONF_ID id, const std::string& capture);

std::optional<std::string> Rse_ConfGetInfo(MTC_CONF_ID id, const std::string& key);
std::optional<std::string> Rse_ConfGetUri(MTC_CONF_ID id);
std::optional<std::string> Rse_ConfGetScreenUri(MTC_CONF_ID id);
/// Empty until the room is joined.
std::optional<std::string> Rse_ConfGetDeliveryUri(MTC_CONF_ID id);
std::optional<std::string> Rse_ConfGetProp(MTC_CONF_ID id, const std::string& name);
