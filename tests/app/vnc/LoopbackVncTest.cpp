#include "app/main/desktop/LoopbackVnc.h"
#include "tests/support/Eventually.h"
#include "tests/support/Program.h"

#include <QApplication>
#include <QPushButton>
#include <QTcpSocket>
#include <gtest/gtest.h>

#include <unistd.h>

namespace mirovo {
namespace {

/// A phone whose whole screen is one button.
class Vnc : public testing::Test {
protected:
    Vnc() {
        QObject::connect(&_button, &QPushButton::clicked, [this] { ++_taps; });
        _button.showFullScreen();
        QCoreApplication::processEvents();
    }

    bool runUntil(const std::function<bool()>& condition) {
        return support::eventually(condition, [] { QCoreApplication::processEvents(); });
    }

    /// Says `greeting` where a viewer says its version, and goes on as one that taps the screen.
    bool canTap(const QByteArray& greeting) {
        const QByteArray shared(1, 1);
        const QByteArray tap = QByteArray::fromHex("050000320032 050100320032 050000320032");
        const int before = _taps;
        QTcpSocket viewer;
        viewer.connectToHost(QHostAddress::LocalHost, port);
        const auto isClosed = [&] { return viewer.state() == QAbstractSocket::UnconnectedState; };
        for (const QByteArray& message : {greeting, shared, tap}) {
            // The server speaks first, and answers each message but the last.
            EXPECT_TRUE(runUntil([&] { return viewer.bytesAvailable() > 0 || isClosed(); }));
            if (isClosed())
                return false;
            viewer.readAll();
            viewer.write(message);
        }
        EXPECT_TRUE(runUntil([&] { return _taps > before || isClosed(); }));
        return _taps > before;
    }

    static inline const uint16_t port = support::freeUdpPortPair();

private:
    struct Platform {
        Platform() { qputenv("QT_QPA_PLATFORM", "vnc:size=100x100:port=" + QByteArray::number(port)); }
    };

    char _name[5] = "test";
    char* _arguments[2] = {_name, nullptr};
    int _argumentCount = 1;
    Platform _platform;
    QApplication _application{_argumentCount, _arguments};
    LoopbackVnc _vnc;
    QPushButton _button;
    int _taps = 0;
};

TEST_F(Vnc, ViewersTapAndWebPagesDoNot) {
    QTcpSocket silent;
    silent.connectToHost(QHostAddress::LocalHost, port);
    EXPECT_TRUE(canTap("RFB 003.003\n"));
    EXPECT_FALSE(canTap("POST / HTTP/1.1\r\n"));
    EXPECT_FALSE(canTap("RFB / HTTP/1.1\r\n"));
    EXPECT_TRUE(canTap("RFB 003.003\n"));
}

TEST_F(Vnc, AnotherUserIsNotEvenGreeted) {
    if (getuid() != 0)
        GTEST_SKIP() << "only root can act as another user";
    const std::string read = "bash -c 'read -n 1 </dev/tcp/127.0.0.1/" + std::to_string(port) + "'";
    support::Program own(read);
    support::Program foreign("setpriv --reuid=65534 --clear-groups " + read);
    EXPECT_TRUE(runUntil([&] { return own.exitCode() && foreign.exitCode(); }));
    EXPECT_EQ(own.exitCode(), 0);
    EXPECT_EQ(foreign.exitCode(), 1);
}

} // namespace
} // namespace mirovo
