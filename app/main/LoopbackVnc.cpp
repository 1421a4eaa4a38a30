#include "app/main/LoopbackVnc.h"

#include <QGuiApplication>
#include <QTcpServer>

namespace mirovo {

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
        if (!server->listen(QHostAddress::LocalHost, port))
            qWarning("VNC: %s", qUtf8Printable(server->errorString()));
    }
    return true;
}

} // namespace mirovo
