// Datagrams of 1,000 bytes from one thread to another: over a bare pair of UDP sockets, and through media sessions.
// A session to a service and a peer-to-peer path are one hop, like the bare pair; the relay is two.
#include "Common/Sync.h"
#include "Common/Time.h"
#include "benchmarks/support/Report.h"
#include "peers/cloud/Cloud.h"
#include "peers/cloud/media/MediaService.h"
#include "rtc/external/src/Client/Client.h"
#include "rtc/external/src/Client/MediaSession.h"

#include <arpa/inet.h>
#include <stdexcept>
#include <thread>
#include <unistd.h>

using Common::Handle, Common::makeHandle;

namespace {

constexpr int Size = 1000;
constexpr unsigned char Index = 1;
constexpr double Seconds = 1.5;
/// At full speed, four such bursts are under way.
constexpr int Burst = 16;
constexpr int LostAfterMs = 100;

using Send = std::function<void(const char* data)>;

struct Figures {
    double perSecond, medianUs, p99Us;
};

/// The receiving end, and the measuring of what is sent to it.
class Meter final : public Client::StreamListener {
public:
    void onArrival() {
        if (++_arrivals % _perSignal == 0) {
            _arrivedUs = _stopwatch.microseconds();
            _arrived.set();
        }
    }

    Figures measure(const Send& send) {
        const std::vector<double> delays = delaysUs(send);
        if (delays.empty())
            throw std::runtime_error("no datagram arrived");
        return {perSecond(send), bench::percentile(delays, 0.5), bench::percentile(delays, 0.99)};
    }

private:
    void onRecvData(unsigned char, const Common::Stream&) override { onArrival(); }

    std::vector<double> delaysUs(const Send& send) {
        std::vector<double> samples;
        for (const bench::Stopwatch total; total.seconds() < Seconds;) {
            const double sentUs = _stopwatch.microseconds();
            send(_data);
            if (_arrived.wait(LostAfterMs) && _arrivedUs > sentUs)
                samples.push_back(_arrivedUs - sentUs);
        }
        return samples;
    }

    double perSecond(const Send& send) {
        _perSignal = Burst;
        const long long before = _arrivals;
        const bench::Stopwatch total;
        for (int bursts = 1; total.seconds() < Seconds; ++bursts) {
            for (int i = 0; i < Burst; ++i)
                send(_data);
            if (bursts >= 4)
                _arrived.wait(LostAfterMs);
        }
        return double(_arrivals - before) / total.seconds();
    }

    const char _data[Size] = {};
    const bench::Stopwatch _stopwatch;
    Common::Event _arrived;
    std::atomic<int> _perSignal = 1;
    std::atomic<long long> _arrivals = 0;
    std::atomic<double> _arrivedUs = 0;
};

Figures measureBareSockets() {
    const int in = socket(AF_INET, SOCK_DGRAM, 0), out = socket(AF_INET, SOCK_DGRAM, 0);
    sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
    socklen_t length = sizeof address;
    auto* to = reinterpret_cast<sockaddr*>(&address);
    if (bind(in, to, length) != 0 || getsockname(in, to, &length) != 0)
        throw std::runtime_error("no socket on loopback");

    const auto meter = makeHandle<Meter>();
    std::thread receiver([&] {
        for (char buffer[2048]; recv(in, buffer, sizeof buffer, 0) > 0;)
            meter->onArrival();
    });
    const Figures figures = meter->measure([&](const char* data) { sendto(out, data, Size, 0, to, length); });
    shutdown(in, SHUT_RD);
    receiver.join();
    close(in);
    close(out);
    return figures;
}

/// A client with one connected session.
struct Party {
    Party(const peers::Cloud& cloud, const peers::MediaEndpoint& endpoint)
        : client(
              Client::Client::create(cloud.accessEntry(), peers::Cloud::AppKey, makeHandle<Client::ClientListener>())) {
        session->connect(endpoint.objectId(), "", {}, {});
    }
    ~Party() { client->close(); }

    /// Has the session send on that path only.
    void awaitPath(int path) const {
        session->setConfig("Mpath.FreezeSwitch", "1");
        const bench::Stopwatch waited;
        for (Common::String score; !session->getStatistic("Mpath.Path" + Common::String(path) + ".Score", score);) {
            if (waited.seconds() > 30)
                throw std::runtime_error("a path did not come up");
            Common::sleep(10);
        }
    }

    Send sender() const {
        return [this](const char* data) { session->sendData(Index, data, Size); };
    }

    const Handle<Client::Client> client;
    const Handle<Client::MediaSession> session = Client::MediaSession::create(client, {});
};

Figures measureToService(peers::Cloud& cloud) {
    struct Service final : peers::ServiceEndpoint::Listener {
        void onConnected(peers::ServiceEndpoint& endpoint) override { endpoint.streams().openStream(Index, meter); }
        const Handle<Meter> meter = makeHandle<Meter>();
    };
    const auto service = makeHandle<Service>();
    const Party party(cloud, *cloud.media().openEndpoint(service));
    party.awaitPath(Client::PathContent);
    return service->meter->measure(party.sender());
}

Figures measureBetweenClients(peers::Cloud& cloud, bool p2p) {
    const auto endpoints = cloud.media().openRelay({.p2p = p2p});
    const Party sender(cloud, *endpoints[0]), receiver(cloud, *endpoints[1]);
    for (const Party* party : {&sender, &receiver})
        party->awaitPath(p2p ? Client::PathP2p : Client::PathContent);
    const auto meter = makeHandle<Meter>();
    receiver.session->openStream(Index, meter);
    return meter->measure(sender.sender());
}

void report(const std::string& name, const Figures& figures, const Figures* bare = nullptr) {
    bench::report(name + ".rate", figures.perSecond, "datagrams/s");
    bench::report(name + ".delay.median", figures.medianUs, "us");
    bench::report(name + ".delay.p99", figures.p99Us, "us");
    if (!bare)
        return;
    bench::report(name + ".added.median", figures.medianUs - bare->medianUs, "us", bench::atMost(50));
    bench::report(name + ".added.p99", figures.p99Us - bare->p99Us, "us");
}

} // namespace

int main() {
    const Figures bare = measureBareSockets();
    report("session.bare", bare);
    peers::Cloud cloud;
    report("session.service", measureToService(cloud), &bare);
    report("session.p2p", measureBetweenClients(cloud, true), &bare);
    report("session.relay", measureBetweenClients(cloud, false), &bare);
    return bench::exitCode();
}
