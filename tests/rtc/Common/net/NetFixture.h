#pragma once

#include "Common/Log.h"
#include "Common/Net.h"
#include "rtc/src/Common/net/Sockets.h"
#include "tests/support/Eventually.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

namespace Common {

using support::eventually;
using Texts = std::vector<std::string>;

inline constexpr char Loopback[] = "127.0.0.1";

inline int sendText(const Handle<NetSender>& sender, const std::string& text) {
    return sender->send(Stream(String(text)));
}

inline int portOf(const Handle<NetSender>& sender) {
    String host;
    int port = 0;
    EXPECT_TRUE(sender->getLocal(host, port));
    return port;
}

/// Keeps all it is told. As a listener it gives every peer a recorder of its own.
class Recorder : public NetReceiver {
public:
    enum Manner { Keep, Echo, Refuse };

    explicit Recorder(Manner manner = Keep, Handle<NetSender> sender = {}) : sender(sender), _manner(manner) {}

    using NetReceiver::recvData;
    void recvData(const unsigned char* data, int len) override {
        if (_manner == Echo)
            sender->send(data, len);
        const std::lock_guard lock(_mutex);
        _pieces.emplace_back(data, data + len);
        received += len;
    }

    Handle<NetReceiver> recvConnection(const Handle<NetSender>& peerSender) override {
        ++offered;
        if (_manner == Refuse)
            return {};
        const std::lock_guard lock(_mutex);
        return _peers.emplace_back(makeHandle<Recorder>(_manner, peerSender));
    }

    void onConnReady() override { ++connReady; }
    void onSendReady() override { ++sendReady; }
    void onConnClose() override { ++connClose; }

    Texts pieces() {
        const std::lock_guard lock(_mutex);
        return _pieces;
    }

    /// Everything received, once it is at least `size` bytes.
    std::string await(size_t size) {
        EXPECT_TRUE(eventually([&] { return received >= size; }));
        std::string all;
        for (const std::string& piece : pieces())
            all += piece;
        return all;
    }

    Handle<Recorder> awaitPeer(size_t index) {
        Handle<Recorder> peer;
        EXPECT_TRUE(eventually([&] {
            const std::lock_guard lock(_mutex);
            peer = index < _peers.size() ? _peers[index] : nullptr;
            return bool(peer);
        }));
        return peer;
    }

    const Handle<NetSender> sender;
    std::atomic<size_t> received = 0;
    std::atomic<int> offered = 0, connReady = 0, sendReady = 0, connClose = 0;

private:
    const Manner _manner;
    std::mutex _mutex;
    Texts _pieces;
    std::vector<Handle<Recorder>> _peers;
};

/// A socket with the recorder that hears it.
struct End {
    Handle<Recorder> heard;
    Handle<NetSender> sender;
};

/// A driver, and the log that it writes. A driver that was dropped on its own thread may log after the test has ended.
class NetTest : public testing::Test {
protected:
    NetTest() {
        setLogLevel(LogDebug);
        setLogCallback([log = _log](int, const char*, const String& text) {
            const std::lock_guard lock(log->mutex);
            log->lines.push_back(text.str());
        });
    }
    ~NetTest() override {
        driver->close();
        setLogCallback({});
    }

    End listen(const char* protocol, Recorder::Manner manner = Recorder::Keep, const char* host = Loopback,
               int port = 0) {
        const auto heard = makeHandle<Recorder>(manner);
        return {heard, driver->listen(protocol, host, port, heard)};
    }

    End connect(const End& listener, const char* host = Loopback, int localPort = 0) {
        const auto heard = makeHandle<Recorder>();
        return {heard,
                driver->connect(listener.sender->getProtocol(), "", localPort, host, portOf(listener.sender), heard)};
    }

    /// Returns when the poll thread has dealt with all that was waiting for it.
    void settle() {
        const End listener = listen("tcp", Recorder::Echo);
        const End client = connect(listener);
        sendText(client.sender, "?");
        client.heard->await(1);
    }

    /// How many lines begin so.
    long logged(const std::string& beginning) {
        const std::lock_guard lock(_log->mutex);
        return std::ranges::count_if(_log->lines, [&](const auto& line) { return line.starts_with(beginning); });
    }

    Handle<NetDriver> driver = NetDriver::create(1024);

private:
    struct Log {
        std::mutex mutex;
        Texts lines;
    };
    const std::shared_ptr<Log> _log = std::make_shared<Log>();
};

} // namespace Common
