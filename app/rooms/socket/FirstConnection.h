#pragma once

#include "app/base/Signal.h"

#include <QHostAddress>

#include <memory>

class QTcpSocket;

namespace mirovo {

/// Opens a TCP connection to the first of a server's addresses that answers, and completes without one when all have
/// failed. Each is tried a fraction of a second after the one before and beside it, since a dead one may stay silent.
Signal<std::shared_ptr<QTcpSocket>> firstConnection(const QList<QHostAddress>& server, quint16 port);

} // namespace mirovo
