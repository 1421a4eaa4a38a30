#pragma once

// The video component: numbered video streams on top of the media engine. This header is all of its flat API.
//
// Any thread may call. Every function holds the module's recursive lock while it works, and gives ZOS_OK or, when it
// is refused or the module doesn't run, something else. A stream is "suspended" while it has no engine channel; its
// setters then store their value, which the resumption applies.

#include "rtc/mvd/MvdCapture.h"
#include "rtc/mvd/MvdCodec.h"
#include "rtc/mvd/MvdEvents.h"
#include "rtc/mvd/MvdModule.h"
#include "rtc/mvd/MvdStatistics.h"
#include "rtc/mvd/MvdStreams.h"
#include "rtc/mvd/MvdTransport.h"
