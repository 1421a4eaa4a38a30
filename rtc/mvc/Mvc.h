#pragma once

// The voice component: numbered voice streams on top of the media engine. This header is all of its flat API.
//
// Any thread may call. Every function holds the module's recursive lock while it works, and gives ZOS_OK or, when it
// is refused or the module doesn't run, ZOS_FAILED. A stream is "suspended" while it has no engine channel; its
// setters then store their value, which the resumption applies.

#include "rtc/mvc/MvcCodec.h"
#include "rtc/mvc/MvcEvents.h"
#include "rtc/mvc/MvcModule.h"
#include "rtc/mvc/MvcProcessing.h"
#include "rtc/mvc/MvcSounds.h"
#include "rtc/mvc/MvcStatistics.h"
#include "rtc/mvc/MvcStreams.h"
