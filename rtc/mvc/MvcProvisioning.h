#pragma once

#include "rtc/mvc/MvcTypes.h"

// These give the "audio.*" values of "mme.ini" to the voice component, which calls them itself: at its start, and for
// every stream that it opens. A value that is refused doesn't stop the others, and they always succeed.

int Mme_ApplyAudioGlobalCfg();
int Mme_ApplyAudioStrmCfg(MVC_STREAM_ID id);
