#pragma once

#include "peers/room/RoomServer.h"
#include "tests/rtc/client/support/TestClient.h"
#include "tests/rtc/zos/support/ZosRuntime.h"

#include <functional>
#include <list>

namespace support {

/// The room server and its clients on one thread, under a frozen clock. The room "r" is open.
class SimulatedMeeting {
public:
    explicit SimulatedMeeting(const peers::RoomSettings& settings = {}, uint32_t lossSeed = 1);

    TestClient& add(const std::string& id) { return _clients.emplace_back(id); }
    /// A new client that has joined, with its camera and microphone on if it `sends`, and whose events so far are
    /// taken.
    TestClient& join(const std::string& id, bool sends = false);

    /// Carries texts and datagrams to and fro until there are no more, while no time passes.
    void settle();
    void run(std::chrono::milliseconds span);

    rtc::DrivenClock clock;
    ZosRuntime runtime;
    peers::RoomServer server;
    /// Is given each datagram that a client sends, and may change it.
    std::function<void(rtc::Bytes& datagram)> onDatagram;

private:
    bool carry();

    std::list<TestClient> _clients;
};

} // namespace support
