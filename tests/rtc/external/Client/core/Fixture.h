#pragma once

#include "peers/cloud/Cloud.h"
#include "rtc/external/src/Client/Client.h"
#include "rtc/src/clock/Clock.h"
#include "tests/support/Eventually.h"

#include <gmock/gmock.h>

#include <mutex>

namespace Client::test {

using namespace Common;
using namespace std::chrono_literals;
using peers::Cloud, peers::CloudFault, support::eventually, testing::ElementsAre;
using Call = Handle<ServerCall>;

/// Lines that other threads write.
class Journal {
public:
    void add(const String& line);
    std::vector<std::string> lines(std::string_view prefix = {}) const;
    int count(std::string_view prefix) const { return int(lines(prefix).size()); }
    /// Waits until there are that many.
    [[nodiscard]] bool gets(std::string_view prefix, int times = 1) const;

private:
    mutable std::mutex _mutex;
    std::vector<std::string> _lines;
};

/// Writes down whatever a client tells.
struct Witness : ClientListener, MessageReceiver, Journal {
    void onStatusChanged(int status, int reason) override;
    void onGetConfigsResult(bool ok, int result) override;
    bool onVoipSocketOpened(int socket) override;
    void onVoipSocketClosed(int socket) override;
    void onMoreRequest() override { add("more"); }
    void onOfflineMessagePosChanged(long long position) override { add("offline position " + String(position)); }
    bool onNotification_begin(long long position, const StrStrMap& params) override;
    void onOnlineMessage(const String& name, const StrStrMap&, const Stream& data) override;
    void onOfflineMessage(const String& name, const StrStrMap&, const Stream& data) override;
};

/// A client that is closed when this goes.
class Device {
public:
    explicit Device(const Cloud& cloud, const String& appKey = Cloud::AppKey,
                    const Handle<Witness>& witness = makeHandle<Witness>(), const Handle<Application>& shared = {});
    ~Device() { client->close(); }

    Client* operator->() const { return client.get(); }
    /// As "status:reason".
    std::string state() const;
    [[nodiscard]] bool reaches(std::string_view wanted) const;
    /// Lets the client act on the present time, on this thread.
    void tick() const { client->getApplication()->refresh(); }

    const Handle<Witness> heard;
    const Handle<Client> client;
};

inline constexpr const char* Idle = "0:0";
inline constexpr const char* Connecting = "1:0";
inline constexpr const char* Connected = "2:0";

/// A cloud with the account "ann", and time that stands still. The routers don't ask for signs of life.
///
/// The client logs a step while it takes it, so after `pass` the log tells without waiting what was sent and what not.
class ClientTest : public testing::Test {
protected:
    explicit ClientTest(int routers = 1);
    ~ClientTest() override { setLogSink({}); }

    void signIn(const Device& device, const String& password = "secret") const;
    /// Signs in, and waits until the first look for offline messages is over, so that no call is under way.
    void connect(const Device& device) const;
    void pass(const Device& device, std::chrono::milliseconds span);
    /// The next line that begins with `step` is logged after exactly `span`.
    void expectAfter(const Device& device, std::chrono::milliseconds span, std::string_view step);
    /// Keeps time running until the device is in that state.
    [[nodiscard]] bool runUntil(const Device& device, std::string_view state);

    /// Fails a call as the framework does when no answer comes, without the wait.
    static CloudFault unreachable();

    rtc::DrivenClock clock;
    const std::shared_ptr<Journal> log = std::make_shared<Journal>();
    Cloud cloud;
    const String annsId;
};

} // namespace Client::test
