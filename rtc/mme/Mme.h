#pragma once

// The media environment: the settings, logs and provisioning file that the voice and the video component share.
// This header is all of its flat API. Any thread may call.

#include "rtc/mme/MmeConfig.h"
#include "rtc/mme/MmeDevice.h"
#include "rtc/mme/MmeLog.h"
#include "rtc/mme/MmeProvision.h"

/// Loads "mme.ini" from the profile folder and starts the SRTP library. Starting twice is harmless.
int Mme_Start();
/// Writes "mme.ini" back. Does nothing unless the environment was started. The settings stay.
void Mme_Stop();

const char* Mme_GetVersion();
