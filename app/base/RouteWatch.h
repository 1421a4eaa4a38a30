#pragma once

#include "app/base/Signal.h"

#include <QHostAddress>

#include <map>
#include <string>

namespace mirovo {

/// The addresses behind a server's name, the best first; none when it can't be found. An address is its own.
Signal<QList<QHostAddress>> addressesOf(const QString& host);

/// Tells when the way to a server has changed, as in another network. Nothing passes any more over the connections that
/// were opened before, and neither end is told.
class RouteWatch {
public:
    enum class Change {
        None,
        /// There was no way for a while. Connections may go on, but only after a wait that has grown with the outage.
        Restored,
        /// Packets leave from another address than before.
        Moved,
    };

    /// From now on, for all of the server's addresses.
    explicit RouteWatch(const QList<QHostAddress>& server);

    /// What has happened since the last call. A way that is lost is no news while there is no other.
    Change look();
    /// Only this one of the server's addresses counts any longer.
    void narrowTo(const QHostAddress& address);

private:
    /// By the server's address, ours from which it is reached; empty without a route.
    std::map<std::string, std::string> _sources;
    bool _isCutOff = false;
};

} // namespace mirovo
