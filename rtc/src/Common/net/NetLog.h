#pragma once

#include "Common/Log.h"
#include "Common/String.h"

namespace Common {

/// Logs the pieces as one line of the module "network"; no text is built for a level that is switched off.
template <class... Pieces>
void logNetwork(int level, const Pieces&... pieces) {
    if (!isLogged(level))
        return;
    String text;
    ((text += String(pieces)), ...);
    log(level, "network", text);
}

} // namespace Common
