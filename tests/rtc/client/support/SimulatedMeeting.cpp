#include "tests/rtc/client/support/SimulatedMeeting.h"

namespace support {
namespace {

constexpr int StreamTickMs = 10;

} // namespace

SimulatedMeeting::SimulatedMeeting(const peers::RoomSettings& settings, uint32_t lossSeed) : server(lossSeed) {
    server.openRoom("r", settings);
}

TestClient& SimulatedMeeting::join(const std::string& id, bool sends) {
    TestClient& client = add(id);
    client.Join("r", "", id, 7);
    settle();
    if (sends) {
        client.SetVideoCapture("r", "camera");
        client.SetActors("r", false, {}, "VyxActorStates:12");
        settle();
    }
    for (TestClient& each : _clients)
        each.takeEvents();
    return client;
}

bool SimulatedMeeting::carry() {
    for (TestClient& client : _clients) {
        for (TestClient::Sent& sent : client.takeSent()) {
            if (sent.isSignal) {
                server.receiveText(client.id, sent.to, rtc::asText(sent.data));
                continue;
            }
            if (onDatagram)
                onDatagram(sent.data);
            server.receiveDatagram(client.id, sent.to, sent.data);
        }
    }
    const std::vector<peers::RoomDelivery> deliveries = server.takeDeliveries();
    for (const peers::RoomDelivery& delivery : deliveries)
        for (TestClient& client : _clients)
            if (client.id == delivery.member)
                client.RecvData(delivery.isSignal, delivery.roomId, delivery.data);
    return !deliveries.empty();
}

void SimulatedMeeting::settle() {
    while (carry()) {
    }
}

void SimulatedMeeting::run(std::chrono::milliseconds span) {
    constexpr std::chrono::milliseconds Step(2);
    for (; span.count() > 0; span -= Step) {
        runtime.loop().runFor(clock, Step);
        if (span.count() % StreamTickMs == 0)
            for (TestClient& client : _clients)
                client.streams.tick();
        server.process();
        settle();
    }
}

} // namespace support
