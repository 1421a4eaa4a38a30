// What the driver costs on loopback: 64-byte messages echoed by a second driver, and datagrams against a bare socket.
#include "Common/Net.h"
#include "Common/Sync.h"
#include "benchmarks/support/Report.h"
#include "rtc/src/Common/net/Sockets.h"

#include <array>
#include <ctime>
#include <string>
#include <thread>

namespace {

using namespace Common;

constexpr char Loopback[] = "127.0.0.1";
constexpr int MessageSize = 64;
constexpr int MaxSockets = 32;
constexpr int GiveUpMs = 10'000;

class Echo : public NetReceiver {
public:
    explicit Echo(Handle<NetSender> peer = {}) : _peer(std::move(peer)) {}

    using NetReceiver::recvData;
    void recvData(const unsigned char* data, int len) override { _peer->send(data, len); }
    Handle<NetReceiver> recvConnection(const Handle<NetSender>& peer) override { return makeHandle<Echo>(peer); }

private:
    const Handle<NetSender> _peer;
};

/// Signals each time that a batch of messages has come back.
class BatchWaiter : public NetReceiver {
public:
    explicit BatchWaiter(int messages) : _batchBytes(messages * MessageSize) {}

    using NetReceiver::recvData;
    void recvData(const unsigned char*, int len) override {
        _received = (_received + len) % _batchBytes;
        if (_received == 0)
            complete.set();
    }

    Event complete;

private:
    const int _batchBytes;
    int _received = 0;
};

/// The microseconds that each batch took to come back.
std::vector<double> echo(const char* protocol, int batch, int rounds) {
    const Handle<NetDriver> server = NetDriver::create(MaxSockets), client = NetDriver::create(MaxSockets);
    const Handle<NetSender> listener = server->listen(protocol, Loopback, 0, makeHandle<Echo>());
    String host;
    int port = 0;
    listener->getLocal(host, port);
    const auto waiter = makeHandle<BatchWaiter>(batch);
    const Handle<NetSender> sender = client->connect(protocol, "", 0, host, port, waiter);

    const Stream message(String(std::string(MessageSize, 'x')));
    std::vector<double> times;
    while (rounds-- > 0) {
        const bench::Stopwatch watch;
        for (int i = 0; i < batch; ++i)
            sender->send(message);
        if (!waiter->complete.wait(GiveUpMs))
            throw std::runtime_error("an echo was lost");
        times.push_back(watch.microseconds());
    }
    return times;
}

template <class Send>
double sendsPerSecond(const Send& send) {
    constexpr int Count = 200'000;
    const bench::Stopwatch watch;
    for (int i = 0; i < Count; ++i)
        send();
    return Count / watch.seconds();
}

void compareDatagramSends() {
    const Descriptor sink = socket_open(SOCK_DGRAM, *net_addr_make(Loopback, 0));
    const net_addr to = socket_bound_addr(sink.get());
    const Descriptor bare = socket_open(SOCK_DGRAM, net_addr(AF_INET, 0));
    const Handle<NetDriver> driver = NetDriver::create(MaxSockets);
    const Handle<NetSender> sender = driver->connect("udp", "", 0, Loopback, to.port(), {});

    const std::array<unsigned char, 1200> datagram{};
    bench::report("net.udp.1200.sends_per_s", sendsPerSecond([&] { sender->send(datagram.data(), datagram.size()); }),
                  "1/s");
    bench::report(
        "net.udp.1200.bare_sends_per_s",
        sendsPerSecond([&] { sendto(bare.get(), datagram.data(), datagram.size(), 0, to.data(), to.size()); }), "1/s");
}

void measureIdling() {
    const Handle<NetDriver> driver = NetDriver::create(MaxSockets);
    const std::clock_t before = std::clock();
    std::this_thread::sleep_for(std::chrono::seconds(1));
    bench::report("net.idle_cpu", 100.0 * static_cast<double>(std::clock() - before) / CLOCKS_PER_SEC, "%",
                  bench::atMost(1));
}

} // namespace

int main() {
    constexpr int Batch = 128;
    for (const char* protocol : {"tcp", "udp"}) {
        const std::string name = std::string("net.") + protocol + ".64.";
        bench::report(name + "round_trip_us", bench::percentile(echo(protocol, 1, 10'000), 0.5), "us");
        bench::report(name + "echoes_per_s", Batch * 1e6 / bench::percentile(echo(protocol, Batch, 1000), 0.5), "1/s");
    }
    compareDatagramSends();
    measureIdling();
    return bench::exitCode();
}
