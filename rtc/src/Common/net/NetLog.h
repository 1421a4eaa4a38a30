#pragma once

#include "Common/Log.h"
#include "Common/String.h"

#include <exception>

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

/// Runs code that calls a receiver on one of the driver's threads, which all other sockets depend on.
template <class Call>
void callGuarded(const Call& call) {
    try {
        call();
    } catch (const std::exception& failure) {
        logNetwork(LogError, "receiver exception:", failure.what());
    }
}

} // namespace Common
