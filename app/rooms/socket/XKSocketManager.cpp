#include "app/rooms/socket/XKSocketManager.h"

#include "app/base/Settings.h"
#include "app/data/api/XKNetworkManager.h"
#include "app/rooms/RoomLog.h"
#include "rtc/src/toolbox/SourceAddress.h"

#include <QCoreApplication>
#include <QJsonDocument>
#include <QNetworkProxy>
#include <QTcpSocket>

#include <netinet/in.h>
#include <netinet/tcp.h>

namespace mirovo {

namespace {

constexpr quint16 DefaultPort = 8282;
constexpr auto RetryDelay = 1s;
constexpr auto RouteInterval = 1s;
constexpr std::chrono::seconds ProbeInterval = 2s;
constexpr std::chrono::milliseconds LongestSilence = 10s;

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

XKSocketManager::~XKSocketManager() {
    closeSocket();
}

void XKSocketManager::sendOperation(const QJsonObject& message) {
    // On a dead connection it would be lost.
    if (_status == Status::Connected)
        followRoute();
    if (_status == Status::Disconnected)
        reconnectionSocket();
    write(message);
}

quint64 XKSocketManager::sendLogin(const QJsonObject& login) {
    _login = login;
    _status == Status::Disconnected ? reconnectionSocket() : write(login);
    return ++_loginCount;
}

void XKSocketManager::cutoffSocket() {
    _login.reset();
    _retry.dispose();
    closeSocket();
}

void XKSocketManager::reconnectionSocket() {
    _retry.dispose();
    _status = Status::Connecting;
    _framer = {};
    if (_login)
        write(*_login);

    // A socket for each connection, so that no late event of the last one can be taken for this one's.
    _socket = new QTcpSocket(QCoreApplication::instance());
    _socket->setProxy(QNetworkProxy::NoProxy);
    QObject::connect(_socket, &QTcpSocket::connected, [this] { onConnected(); });
    QObject::connect(_socket, &QTcpSocket::readyRead, [this] { handleReadData(); });
    QObject::connect(_socket, &QTcpSocket::errorOccurred, [this] { onDisconnected(); });
    // An attempt that a change of networks has overtaken would go on for half a minute.
    _retry = MainQueue::after(LongestSilence, [this] { onDisconnected(); });
    _socket->connectToHost(serverHost(), serverPort());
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

void XKSocketManager::onConnected() {
    logRoom("the socket is connected 0");
    _status = Status::Connected;
    _retry.dispose();
    _socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    failWhenUnanswered(*_socket);
    _routeWatch = MainQueue::every(RouteInterval, [this] { followRoute(); });
    _socket->write(std::exchange(_unsent, {}));
}

void XKSocketManager::onDisconnected() {
    logRoom("sorry the connect is failure 0");
    closeSocket();
    if (_login)
        _retry = MainQueue::after(RetryDelay, [this] { reconnectionSocket(); });
}

/// In another network the connection's packets still bear their old address, and no answer comes. It is made anew only
/// once for each new address, since a system may route TCP in another way than the question tells.
void XKSocketManager::followRoute() {
    const QHostAddress source(
        QString::fromStdString(rtc::sourceAddressFor(_socket->peerAddress().toString().toStdString())));
    if (source.isEqual(_socket->localAddress())) {
        _lastMove.clear();
    } else if (!source.isNull() && std::exchange(_lastMove, source) != source) {
        logRoom("the way to the server has changed to %1", source.toString());
        closeSocket();
        reconnectionSocket();
    }
}

void XKSocketManager::handleReadData() {
    const QTcpSocket* const reading = _socket;
    for (const std::string& text : _framer.feed(_socket->readAll().toStdString())) {
        const QByteArray bytes = QByteArray::fromStdString(text);
        logRoom("Receive json = %1", bytes);
        if (const QJsonDocument document = QJsonDocument::fromJson(bytes); document.isObject())
            _operations.send(document.object());
        if (_socket != reading)
            return;
    }
    if (_framer.hasOverflowed())
        onDisconnected();
}

void XKSocketManager::closeSocket() {
    _status = Status::Disconnected;
    _routeWatch.dispose();
    _unsent.clear();
    if (QTcpSocket* const socket = std::exchange(_socket, nullptr)) {
        socket->disconnect();
        socket->flush();
        socket->disconnectFromHost();
        socket->deleteLater();
    }
}

} // namespace mirovo
