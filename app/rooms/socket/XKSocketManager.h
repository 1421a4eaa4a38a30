#pragma once

#include "app/base/MainQueue.h"
#include "app/base/RouteWatch.h"
#include "app/base/Subject.h"
#include "app/rooms/socket/FloodControl.h"

#include <QJsonObject>
#include <QTimer>

#include <memory>
#include <optional>

class QTcpSocket;

namespace mirovo {

/// The TCP connection to the room socket's server, which carries JSON objects. The first send opens it. What is sent
/// while it fails is lost, and nobody is told.
class XKSocketManager {
public:
    enum class Status { Disconnected = 0, Connecting = 1, Connected = 2 };

    /// The app's. A test that plays several phones makes more.
    static XKSocketManager& sharedInstance();

    XKSocketManager();
    ~XKSocketManager();

    /// The objects that arrive, in order; in a flood without those that a later one replaces.
    Signal<QJsonObject> operationSignal() const { return _operations; }
    Status socketStatus() const { return _status; }

    void sendOperation(const QJsonObject& message);
    /// Sends the login, and keeps it until the next or `cutoffSocket`: meanwhile a lost connection is opened again
    /// after a second, and each new one begins with this message. Gives the new `loginNumber`.
    quint64 sendLogin(const QJsonObject& login);
    /// Tells the login that is kept from all earlier ones; 0 when there is none.
    quint64 loginNumber() const { return _login ? _loginCount : 0; }
    void cutoffSocket();

private:
    void reconnectionSocket();
    Signal<QList<QHostAddress>> server();
    void write(const QJsonObject& message);
    void onConnected(const std::shared_ptr<QTcpSocket>& socket);
    void onDisconnected();
    void followRoute();
    void reconnectAtOnce();
    void handleReadData();
    void closeSocket();

    std::shared_ptr<QTcpSocket> _socket;
    Status _status = Status::Disconnected;
    /// What follows the login on the connection that is being opened.
    QByteArray _unsent;
    FloodControl _flood;
    /// In real time, as it spares the processor.
    QTimer _rest;
    std::optional<QJsonObject> _login;
    quint64 _loginCount = 0;
    Subject<QJsonObject> _operations;
    QList<QHostAddress> _lastServer;
    std::optional<RouteWatch> _route;
    Disposable _attempt;
    Disposable _retry;
    Disposable _routeTimer;
};

} // namespace mirovo
