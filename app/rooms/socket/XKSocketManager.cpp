#include "app/rooms/socket/XKSocketManager.h"

#include "app/base/Combine.h"
#include "app/base/Settings.h"
#include "app/data/api/XKNetworkManager.h"
#include "app/rooms/RoomLog.h"
#include "app/rooms/socket/FirstConnection.h"

#include <QJsonDocument>
#include <QTcpSocket>

#include <netinet/in.h>
#include <netinet/tcp.h>

namespace mirovo {

namespace {

constexpr quint16 DefaultPort = 8282;
constexpr auto RetryDelay = 1s;
constexpr auto RouteInterval = 1s;
constexpr auto LookupPatience = 250ms;
constexpr std::chrono::seconds ProbeInterval = 2s;
constexpr std::chrono::milliseconds LongestSilence = 10s;
constexpr auto LongestLag = 2s;
/// Behind more than this, an echo may come too late.
constexpr auto LongestLagOfEcho = 200ms;

QString serverHost() {
    const QString host = Settings::value(Settings::RoomHost);
    return host.isEmpty() ? XKNetworkManager::sharedInstance().baseUrl().host() : host;
}

quint16 serverPort() {
    const quint16 port = Settings::value(Settings::RoomPort).toUShort();
    return port == 0 ? DefaultPort : port;
}

/// A connection can die without notice, and the protocol has no heartbeat. Left to itself, TCP would find that out
/// after a quarter of an hour for a host, and never for a guest who only listens.
void failWhenUnanswered(QTcpSocket& socket) {
    const auto set = [&](int option, int value) {
        setsockopt(int(socket.socketDescriptor()), IPPROTO_TCP, option, &value, sizeof value);
    };
    socket.setSocketOption(QAbstractSocket::KeepAliveOption, 1);
    set(TCP_KEEPIDLE, ProbeInterval.count());
    set(TCP_KEEPINTVL, ProbeInterval.count());
    set(TCP_USER_TIMEOUT, LongestSilence.count());
}

} // namespace

XKSocketManager& XKSocketManager::sharedInstance() {
    // Never destroyed, like the ModelCenter.
    static auto* manager = new XKSocketManager;
    return *manager;
}

XKSocketManager::XKSocketManager() {
    _rest.setSingleShot(true);
    _rest.callOnTimeout([this] { handleReadData(); });
}

XKSocketManager::~XKSocketManager() {
    closeSocket();
}

void XKSocketManager::sendOperation(const QJsonObject& message) {
    // On a dead connection it would be lost.
    followRoute();
    if (_flood.lag(MainQueue::steadyNow()) >= LongestLagOfEcho)
        reconnectAtOnce();
    if (_status == Status::Disconnected)
        reconnectionSocket();
    write(message);
}

quint64 XKSocketManager::sendLogin(const QJsonObject& login) {
    _login = login;
    // What waits was said under the login before.
    _unsent.clear();
    if (_status == Status::Disconnected)
        reconnectionSocket();
    else if (_status == Status::Connected)
        write(login);
    return ++_loginCount;
}

void XKSocketManager::cutoffSocket() {
    _login.reset();
    _retry.dispose();
    closeSocket();
    _unsent.clear();
}

void XKSocketManager::reconnectionSocket() {
    _status = Status::Connecting;
    _routeTimer = MainQueue::every(RouteInterval, [this] { followRoute(); });
    // A server that stays silent would be waited for without end.
    _retry = MainQueue::after(LongestSilence, [this] { onDisconnected(); });
    const auto connect = [this](const QList<QHostAddress>& addresses) {
        _route.emplace(addresses);
        return firstConnection(addresses, serverPort());
    };
    _attempt = server()
                   .flatMap(connect)
                   .onEmpty([this] { onDisconnected(); })
                   .listen([this](const std::shared_ptr<QTcpSocket>& socket) { onConnected(socket); });
}

/// The addresses that were found last serve when the new answer is late. A question that was asked in a dead network
/// goes on for many seconds, also when there is another by then.
Signal<QList<QHostAddress>> XKSocketManager::server() {
    const auto isKnown = [](const QList<QHostAddress>& addresses) { return !addresses.isEmpty(); };
    const auto found = addressesOf(serverHost()).filter(isKnown).onValue([this](const QList<QHostAddress>& addresses) {
        _lastServer = addresses;
    });
    const auto last = MainQueue::interval(LookupPatience).first().map([last = _lastServer] { return last; });
    return merge(found, last.filter(isKnown)).first();
}

void XKSocketManager::write(const QJsonObject& message) {
    const QByteArray text = QJsonDocument(message).toJson(QJsonDocument::Indented).trimmed();
    logRoom("sendStream = %1", text);
    if (_status == Status::Connecting) {
        _unsent += text + "\r\n";
    } else if (_status == Status::Connected) {
        _socket->write(text + "\r\n");
    }
}

void XKSocketManager::onConnected(const std::shared_ptr<QTcpSocket>& socket) {
    logRoom("the socket is connected 0");
    _socket = socket;
    _status = Status::Connected;
    _retry.dispose();
    _route->narrowTo(_socket->peerAddress());
    QObject::connect(_socket.get(), &QTcpSocket::readyRead, [this] { handleReadData(); });
    QObject::connect(_socket.get(), &QTcpSocket::errorOccurred, [this] { onDisconnected(); });
    _socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    _socket->setReadBufferSize(FloodControl::PieceSize);
    failWhenUnanswered(*_socket);
    if (_login)
        write(*_login);
    _socket->write(std::exchange(_unsent, {}));
}

void XKSocketManager::onDisconnected() {
    logRoom("sorry the connect is failure 0");
    closeSocket();
    _unsent.clear();
    if (_login)
        _retry = MainQueue::after(RetryDelay, [this] { reconnectionSocket(); });
}

/// In another network the connection's packets still bear their old address, and no answer comes. An attempt is also
/// made anew after an outage, since TCP asks again after ever longer waits; what has been said meanwhile goes with the
/// next.
void XKSocketManager::followRoute() {
    const auto change = _route ? _route->look() : RouteWatch::Change::None;
    if (change == RouteWatch::Change::Moved ||
        (change == RouteWatch::Change::Restored && _status == Status::Connecting)) {
        logRoom("the way to the server has changed");
        reconnectAtOnce();
    }
}

void XKSocketManager::reconnectAtOnce() {
    closeSocket();
    reconnectionSocket();
}

/// A phone that can't keep up with a flood connects anew, since a login tells how things stand.
void XKSocketManager::handleReadData() {
    if (_rest.isActive())
        return;
    const QByteArray piece = _socket->readAll();
    const FloodControl::Batch batch = _flood.feed(piece, MainQueue::steadyNow());
    const std::shared_ptr<QTcpSocket> reading = _socket;
    for (const QJsonObject& message : batch.messages) {
        _operations.send(message);
        if (_socket != reading)
            return;
    }
    if (_flood.hasOverflowed())
        return onDisconnected();
    if (_flood.lag(MainQueue::steadyNow()) >= LongestLag)
        reconnectAtOnce();
    else if (!piece.isEmpty())
        _rest.start(batch.rest);
}

void XKSocketManager::closeSocket() {
    _status = Status::Disconnected;
    _flood.endStream();
    _rest.stop();
    _attempt.dispose();
    _routeTimer.dispose();
    _route.reset();
    if (const auto socket = std::exchange(_socket, nullptr)) {
        socket->disconnect();
        socket->flush();
        socket->disconnectFromHost();
    }
}

} // namespace mirovo
