#pragma once

#include <QTcpServer>

namespace mirovo {

/// Stands between the viewers and Qt's VNC platform while it lives. That platform asks for no password, listens on
/// every address, and takes whatever it is sent for taps, such as the requests of a web page. So viewers come in here,
/// on loopback: only those of our own user or of root, and once they have said that they speak the protocol. Qt's
/// server also crashes on a viewer that leaves the pixel format to it, as the protocol allows, so such a format is
/// named for each.
class LoopbackVnc : public QObject {
public:
    LoopbackVnc();

private:
    bool eventFilter(QObject* receiver, QEvent* event) override;

    QTcpServer _listener;
};

} // namespace mirovo
