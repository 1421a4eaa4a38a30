#include "app/rooms/socket/FirstConnection.h"

#include "app/base/Combine.h"
#include "app/base/MainQueue.h"
#include "app/base/SharedObject.h"

#include <QNetworkProxy>
#include <QTcpSocket>

namespace mirovo {

namespace {

using Socket = std::shared_ptr<QTcpSocket>;

constexpr auto HeadStart = 250ms;

Signal<Socket> connectionTo(const QHostAddress& address, quint16 port) {
    return Signal<Socket>([address, port](const Sink<Socket>& sink) {
        const Socket socket = makeSharedObject<QTcpSocket>();
        sink.onDispose([socket] {});
        QObject::connect(socket.get(), &QTcpSocket::connected,
                         [sink, weak = std::weak_ptr(socket)] { sink.succeed(weak.lock()); });
        QObject::connect(socket.get(), &QTcpSocket::errorOccurred, [sink] { sink.complete(); });
        socket->setProxy(QNetworkProxy::NoProxy);
        socket->connectToHost(address, port);
    });
}

} // namespace

Signal<Socket> firstConnection(const QList<QHostAddress>& server, quint16 port) {
    std::vector<Signal<Socket>> attempts;
    for (const QHostAddress& address : server) {
        const Signal<Socket> attempt = connectionTo(address, port);
        const auto wait = HeadStart * attempts.size();
        attempts.push_back(attempts.empty() ? attempt
                                            : MainQueue::interval(wait).first().flatMap([attempt] { return attempt; }));
    }
    return merge(attempts).first();
}

} // namespace mirovo
