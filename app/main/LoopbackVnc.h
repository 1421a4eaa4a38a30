#pragma once

#include <QTcpServer>

namespace mirovo {

/// Stands between the viewers and Qt's VNC platform while it lives. That platform asks for no password and listens on
/// every address, so viewers come in here, on loopback. It also crashes on a viewer that leaves the pixel format to the
/// server, as the protocol allows, so such a format is named for each.
class LoopbackVnc : public QObject {
public:
    LoopbackVnc();

private:
    bool eventFilter(QObject* receiver, QEvent* event) override;
    void admitViewers(quint16 qtPort);

    QTcpServer _listener;
};

} // namespace mirovo
