#include "app/main/desktop/LoopbackVnc.h"

#include <QFile>
#include <QGuiApplication>
#include <QRegularExpression>
#include <QTcpSocket>

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

namespace mirovo {

namespace {

/// The protocol's version, which the server says first, and Qt's server too. The viewer's answer has the same form.
const QByteArray ownVersion = "RFB 003.003\n";
/// The viewer's version, and whether it shares the screen with others.
const qint64 greetingSize = ownVersion.size() + 1;
/// The message "SetPixelFormat" with what the server has announced: 32 bits, little-endian, 8 of them for each colour.
const QByteArray ownPixelFormat = QByteArray::fromHex("00000000 20180001 00ff00ff00ff 100800 000000");

bool isVersion(const QByteArray& bytes) {
    static const QRegularExpression form("^RFB \\d{3}\\.\\d{3}\n$");
    return form.match(QString::fromLatin1(bytes)).hasMatch();
}

/// An end of a connection as the system's tables have it, without leading zeros or the prefix of IPv4 in IPv6.
QString endOf(const QHostAddress& address, quint16 port) {
    return QString::asprintf("%08X:%04X", htonl(address.toIPv4Address()), port);
}

/// Whether our own user or root holds the other end, as they do for a tunnel of `ssh -L`.
bool isTrusted(const QTcpSocket& viewer) {
    const QString from = endOf(viewer.peerAddress(), viewer.peerPort());
    const QString to = endOf(viewer.localAddress(), viewer.localPort());
    for (const char* path : {"/proc/net/tcp", "/proc/net/tcp6"}) {
        QFile table(path);
        if (!table.open(QIODevice::ReadOnly))
            continue;
        for (const QString& line : QString::fromLatin1(table.readAll()).split('\n')) {
            // Number, local end, remote end, state, queues, timer, retransmissions, user, time-out, inode.
            const QStringList fields = line.simplified().split(' ');
            if (fields.size() < 10 || !fields[1].endsWith(from) || !fields[2].endsWith(to))
                continue;
            // One that is closed already has no inode, and counts as root's.
            return fields[9] != "0" && (fields[7] == "0" || fields[7].toUInt() == getuid());
        }
    }
    return false;
}

/// Connects `inside` with Qt's server. Nobody else can reach that: it listens only because it must while it takes the
/// connection, and whoever else has come by then is sent away.
bool enter(QTcpServer& qtServer, QTcpSocket& inside) {
    struct Door : QTcpServer {
        using QTcpServer::incomingConnection;
    };
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
        return false;
    inside.setSocketDescriptor(ends[0]);
    qtServer.listen(QHostAddress::LocalHost);
    (qtServer.*&Door::incomingConnection)(ends[1]);
    QMetaObject::invokeMethod(&qtServer, "newConnection");
    qtServer.close();
    return true;
}

void receive(QTcpSocket& viewer, QTcpServer& qtServer) {
    QObject::connect(&viewer, &QTcpSocket::disconnected, &viewer, &QObject::deleteLater);
    if (!isTrusted(viewer)) {
        qWarning("VNC: refused a connection that belongs to neither this user nor root");
        return viewer.abort();
    }
    auto* inside = new QTcpSocket(&viewer);
    const auto toServer = [&viewer, &qtServer, inside, greeting = greetingSize]() mutable {
        if (greeting == greetingSize) {
            if (viewer.bytesAvailable() < ownVersion.size())
                return;
            if (!isVersion(viewer.peek(ownVersion.size())) || !enter(qtServer, *inside))
                return viewer.abort();
        }
        if (greeting > 0) {
            const QByteArray part = viewer.read(greeting);
            inside->write(part);
            greeting -= part.size();
            if (greeting == 0)
                inside->write(ownPixelFormat);
        }
        inside->write(viewer.readAll());
    };
    const auto toViewer = [&viewer, inside, saidAlready = ownVersion.size()]() mutable {
        saidAlready -= inside->skip(saidAlready);
        viewer.write(inside->readAll());
    };
    QObject::connect(&viewer, &QTcpSocket::readyRead, inside, toServer);
    QObject::connect(inside, &QTcpSocket::readyRead, &viewer, toViewer);
    QObject::connect(inside, &QTcpSocket::disconnected, &viewer, &QTcpSocket::disconnectFromHost);
    viewer.write(ownVersion);
}

} // namespace

LoopbackVnc::LoopbackVnc() {
    if (QGuiApplication::platformName() == "vnc")
        qApp->installEventFilter(this);
}

// Qt's server begins to listen in a queued call, and stops before anybody could be let in.
bool LoopbackVnc::eventFilter(QObject* receiver, QEvent* event) {
    if (event->type() != QEvent::MetaCall || !receiver->inherits("QVncServer"))
        return false;
    qApp->removeEventFilter(this);
    receiver->event(event);
    if (auto* qtServer = receiver->findChild<QTcpServer*>(); qtServer && qtServer->isListening()) {
        const quint16 port = qtServer->serverPort();
        qtServer->close();
        if (!_listener.listen(QHostAddress::LocalHost, port))
            qWarning("VNC: %s", qUtf8Printable(_listener.errorString()));
        connect(&_listener, &QTcpServer::newConnection, qtServer, [this, qtServer] {
            while (QTcpSocket* viewer = _listener.nextPendingConnection())
                receive(*viewer, *qtServer);
        });
    }
    return true;
}

} // namespace mirovo
