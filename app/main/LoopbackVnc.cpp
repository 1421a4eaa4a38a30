#include "app/main/LoopbackVnc.h"

#include <QGuiApplication>
#include <QTcpSocket>

namespace mirovo {

namespace {

/// The viewer's protocol version, and whether it shares the screen with others.
constexpr qint64 GreetingSize = 12 + 1;
/// The message "SetPixelFormat" with what the server has announced: 32 bits, little-endian, 8 of them for each colour.
const QByteArray ownPixelFormat = QByteArray::fromHex("00000000 20180001 00ff00ff00ff 100800 000000");

void relay(QTcpSocket& viewer, quint16 qtPort) {
    auto* inside = new QTcpSocket(&viewer);
    const auto pass = [&viewer, inside, greeting = GreetingSize]() mutable {
        if (greeting > 0) {
            const QByteArray part = viewer.read(greeting);
            inside->write(part);
            greeting -= part.size();
            if (greeting == 0)
                inside->write(ownPixelFormat);
        }
        inside->write(viewer.readAll());
    };
    QObject::connect(&viewer, &QTcpSocket::readyRead, inside, pass);
    QObject::connect(&viewer, &QTcpSocket::disconnected, &viewer, &QObject::deleteLater);
    QObject::connect(inside, &QTcpSocket::readyRead, &viewer, [&viewer, inside] { viewer.write(inside->readAll()); });
    QObject::connect(inside, &QTcpSocket::disconnected, &viewer, &QTcpSocket::disconnectFromHost);
    inside->connectToHost(QHostAddress::LocalHost, qtPort);
}

} // namespace

LoopbackVnc::LoopbackVnc() {
    if (QGuiApplication::platformName() == "vnc")
        qApp->installEventFilter(this);
}

// The server is out of reach but for the queued call in which it begins to listen.
bool LoopbackVnc::eventFilter(QObject* receiver, QEvent* event) {
    if (event->type() != QEvent::MetaCall || !receiver->inherits("QVncServer"))
        return false;
    qApp->removeEventFilter(this);
    receiver->event(event);
    if (auto* server = receiver->findChild<QTcpServer*>(); server && server->isListening()) {
        const quint16 port = server->serverPort();
        server->close();
        if (!server->listen(QHostAddress::LocalHost) || !_listener.listen(QHostAddress::LocalHost, port))
            qWarning("VNC: %s", qUtf8Printable(server->errorString() + _listener.errorString()));
        admitViewers(server->serverPort());
    }
    return true;
}

void LoopbackVnc::admitViewers(quint16 qtPort) {
    connect(&_listener, &QTcpServer::newConnection, this, [this, qtPort] {
        while (QTcpSocket* viewer = _listener.nextPendingConnection())
            relay(*viewer, qtPort);
    });
}

} // namespace mirovo
