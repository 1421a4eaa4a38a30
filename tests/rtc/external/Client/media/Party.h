#pragma once

#include "peers/cloud/Cloud.h"
#include "peers/cloud/media/MediaService.h"
#include "rtc/external/src/Client/Client.h"
#include "rtc/external/src/Client/MediaSession.h"
#include "rtc/src/clock/Clock.h"

#include <gtest/gtest.h>
#include <list>

namespace support {

/// Notes what one stream of any kind is told.
struct StreamLog final : Client::StreamListener, Client::FileListener, Client::RealListener {
    using Stream = Common::Stream;

    void onRecvData(unsigned char, const Stream& packet) override { onRecvData(packet); }
    void onRecvData(long long pos, const Stream& data) override {
        if (count == 0)
            startPos = pos;
        onRecvData(data);
    }
    void onRecvData(const Stream& data) override {
        received += data;
        last = data;
        ++count;
    }
    void onSendData(long long pos, Stream& out) override { out = file.slice(int(pos), 3000); }
    void onSendReset(int kbps) override { startKbps = kbps; }
    void onSendWantKbps(int) override {}
    void onRecvReset() override {}

    Stream file; ///< what a file stream pulls
    Stream received;
    Stream last;
    std::atomic<int> count = 0;
    std::atomic<long long> startPos = -1;
    std::atomic<int> startKbps = 0;
};

struct ResultLog final : Client::MediaListener {
    void onConnectResult(bool connected, const Common::StrSet&, const Common::StrStrMap&) override {
        if (const Common::Handle<Client::MediaSession> session = std::move(closesOnResult))
            session->close();
        reason = connected ? Common::String() : Common::getLastReason();
        results += connected ? "+" : "-";
    }

    Common::String results;
    Common::String reason; ///< of the last failure
    Common::Handle<Client::MediaSession> closesOnResult;
};

/// A client that is signed in, with one session whose datagram stream `Datagrams` is open.
struct Party {
    static constexpr unsigned char Datagrams = 1;

    Party(peers::Cloud& cloud, const Common::String& name);
    ~Party();

    bool connect(const peers::MediaEndpoint& endpoint) const {
        return session->connect(endpoint.objectId(), "", {}, {});
    }
    /// One of "Mpath."; -2 where there is none.
    long long statistic(const Common::String& name) const;
    bool hasPath(int path) const { return statistic("Path" + Common::String(path) + ".Score") != -2; }

    const Common::Handle<Client::Client> client;
    /// False for one whose network is bad: the clock doesn't wait for its calls.
    bool setsPace = true;
    const Common::Handle<ResultLog> log = Common::makeHandle<ResultLog>();
    const Common::Handle<StreamLog> datagrams = Common::makeHandle<StreamLog>();
    Common::Handle<Client::MediaSession> session = Client::MediaSession::create(client, log);
};

/// A cloud and its clients, on a clock that can be hurried.
class SessionTest : public testing::Test {
protected:
    using Condition = std::function<bool()>;

    Party& join(const Common::String& name) { return parties.emplace_back(cloud, name); }

    /// Hurries the clock, but only as fast as every party gets an answer from the media services, so that no time-out
    /// strikes on a busy machine.
    [[nodiscard]] bool runUntil(const Condition& condition, const std::function<void()>& meanwhile = {});
    void runFor(std::chrono::milliseconds span);
    /// Sends until a datagram has arrived in each direction.
    [[nodiscard]] bool exchange(Party& one, Party& other);

    rtc::DrivenClock clock{rtc::DrivenClock::Running};
    peers::Cloud cloud;
    std::list<Party> parties;

private:
    void step();

    const Common::Handle<peers::MediaEndpoint> _idle = cloud.media().openRelay()[0];
    int _exchanges = 0;
};

} // namespace support
