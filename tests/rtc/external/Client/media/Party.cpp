#include "tests/rtc/external/Client/media/Party.h"

#include "tests/rtc/Channel/link/Messages.h"
#include "tests/support/Eventually.h"

using Common::makeHandle, Common::Stream, Common::String;
using namespace std::chrono_literals;

namespace support {

Party::Party(peers::Cloud& cloud, const String& name)
    : client(Client::Client::create(cloud.accessEntry(), peers::Cloud::AppKey, makeHandle<Client::ClientListener>())) {
    cloud.createAccount(name, "secret");
    client->startConnect("username:" + name, "phone", "secret");
    EXPECT_TRUE(eventually([&] {
        int reason = 0;
        return client->getStatus(reason) == Client::StatusConnected;
    }));
    EXPECT_TRUE(session->openStream(Datagrams, datagrams));
}

Party::~Party() {
    client->close();
}

long long Party::statistic(const String& name) const {
    String value;
    return session->getStatistic("Mpath." + name, value) ? value.toLong(0) : -2;
}

void SessionTest::step() {
    for (const Party& party : parties) {
        if (const auto application = party.client->getApplication()) {
            if (party.setsPace)
                Endpoint::EndpointAgent(application->createAgent(_idle->objectId(), true)).reconnect();
            application->refresh();
        }
    }
    cloud.application().refresh();
    clock.advance(40ms);
}

bool SessionTest::runUntil(const Condition& condition, const std::function<void()>& meanwhile) {
    return eventually(condition, [&] {
        if (meanwhile)
            meanwhile();
        step();
    });
}

void SessionTest::runFor(std::chrono::milliseconds span) {
    const auto end = rtc::monotonicTime() + span;
    EXPECT_TRUE(runUntil([&] { return rtc::monotonicTime() >= end; }));
}

bool SessionTest::exchange(Party& one, Party& other) {
    const Stream there = patterned(++_exchanges, 2500), back = patterned(++_exchanges, 1000);
    return runUntil([&] { return other.datagrams->last == there && one.datagrams->last == back; },
                    [&] {
                        one.session->sendData(Party::Datagrams, there);
                        other.session->sendData(Party::Datagrams, back);
                    });
}

} // namespace support
