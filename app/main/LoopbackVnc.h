#pragma once

#include <QObject>

namespace mirovo {

/// Qt's VNC platform asks for no password and listens on every address. While this lives, its server is moved to
/// loopback before it can take a connection.
class LoopbackVnc : public QObject {
public:
    LoopbackVnc();

private:
    bool eventFilter(QObject* receiver, QEvent* event) override;
};

} // namespace mirovo
