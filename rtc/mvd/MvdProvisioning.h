#pragma once

#include "rtc/mvd/MvdTypes.h"

// These give the "video.*" values of "mme.ini" to the video component, which calls them itself: at its start, and for
// every stream that it opens. A value that is refused doesn't stop the others, and they always succeed.

/// There is no such value for the component as a whole.
int Mme_ApplyVideoGlobalCfg();
int Mme_ApplyVideoStrmCfg(MVD_STREAM_ID id);
