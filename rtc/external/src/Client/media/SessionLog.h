#pragma once

#include "Common/Log.h"

namespace Client {

inline void logSession(const Common::String& text, int level = Common::LogDebug) {
    Common::log(level, "Client", "MediaSessionI " + text);
}

} // namespace Client
