// Net streams as a driver serves them: real threads, real time, UDP on loopback.
#include "Common/Net.h"
#include "Common/NetStream.h"
#include "tests/rtc/Channel/link/Messages.h"
#include "tests/support/Eventually.h"

#include <gtest/gtest.h>

#include <array>
#include <thread>

namespace {

using namespace Common;

constexpr int Senders = 3;

/// One stream on one socket. The first byte of a message names the thread that sent it.
struct Peer : NetReceiver, StreamReceiver {
    using NetReceiver::recvData;

    static Stream message(int sender, int n) {
        Stream bytes = support::patterned(n, 1 + n * 37 % 2000);
        bytes.putHeadByte(static_cast<unsigned char>(sender));
        return bytes;
    }

    Handle<NetReceiver> recvConnection(const Handle<NetSender>& accepted) override {
        socket = accepted;
        return this;
    }
    void recvData(const unsigned char* data, int len) override { stream->recvPacket(data, len); }
    void onWirePacket(const Stream& packet) override { socket->send(packet); }
    void onRecvData(long long, const Stream& data) override {
        const int sender = data.bytes()[0];
        if (echoes)
            stream->sendData(data);
        else if (data == message(sender, next.at(sender)++))
            ++correct;
    }

    Handle<NetSender> socket;
    Handle<NetStream> stream;
    bool echoes = false;
    std::array<int, Senders> next{};
    std::atomic<int> correct = 0;
};

class DriverStreams : public testing::Test {
protected:
    void SetUp() override {
        server->echoes = true;
        server->stream = driver->createStream(server, false, -1, true);
        client->stream = driver->createStream(client, false, -1, true);
        listener = driver->listen("udp", "127.0.0.1", 0, server);
        String host;
        int port = 0;
        ASSERT_TRUE(listener->getLocal(host, port));
        client->socket = driver->connect("udp", "", 0, host, port, client);
    }

    void TearDown() override {
        driver->close();
        server->socket = client->socket = nullptr;
    }

    /// Each thread sends until it has sent `count` messages or is refused.
    std::vector<std::jthread> startSenders(int count) {
        std::vector<std::jthread> threads;
        for (int sender = 0; sender < Senders; ++sender)
            threads.emplace_back([=, this] {
                for (int n = 0; n < count && client->stream->sendData(Peer::message(sender, n)); ++n)
                    std::this_thread::yield();
            });
        return threads;
    }

    Handle<NetDriver> driver = NetDriver::create(32);
    Handle<Peer> server = makeHandle<Peer>();
    Handle<Peer> client = makeHandle<Peer>();
    Handle<NetSender> listener;
};

TEST_F(DriverStreams, EchoesTheMessagesOfSeveralThreads) {
    startSenders(200);
    EXPECT_TRUE(support::eventually([&] { return client->correct == Senders * 200 && client->stream->isSendEmpty(); }));
}

TEST_F(DriverStreams, ClosingTheDriverClosesItsStreamsInMidFlow) {
    const auto senders = startSenders(5000);
    EXPECT_TRUE(support::eventually([&] { return client->correct > 20; }));
    driver->close();
    EXPECT_FALSE(client->stream->sendData("x", 1));
    EXPECT_TRUE(driver->createStream(client, false, -1, false)->isTimeout(6000, 30000));
}

} // namespace
