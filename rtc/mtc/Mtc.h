#pragma once

// The client API: the door through which an app uses the real-time stack (docs/client-api.md). Call it on the main
// thread. Whatever happens later arrives there too, as a notification of rtc::NotificationCenter::shared(), and never
// inside the call that asked for it.

#include "rtc/mtc/MtcConf.h"
#include "rtc/mtc/MtcInit.h"
#include "rtc/mtc/MtcLogin.h"
#include "rtc/mtc/MtcLoginManager.h"
#include "rtc/mtc/MtcPushManager.h"
#include "rtc/mtc/MtcServices.h"
#include "rtc/mtc/MtcUser.h"
#include "rtc/src/notify/NotificationCenter.h"
