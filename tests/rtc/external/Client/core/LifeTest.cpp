#include "rtc/external/src/User/User.h"
#include "tests/rtc/Common/support/SlowNames.h"
#include "tests/rtc/Common/support/TestApplication.h"
#include "tests/rtc/external/Client/core/Fixture.h"

#include <thread>

namespace Client::test {
namespace {

using Life = ClientTest;

struct Passenger : ClientScheduler, Journal {
    void onSchd() override { add("tick"); }
    void onNetworkChanged() override { add("network"); }
    void onStatusChanged(int status, int&) override { add("status " + String(status)); }
    void onClientShutdown() override { add("shutdown"); }
};

TEST_F(Life, DoesNotBeginWithAnEntryThatIsNoObjectIdAndSparesASharedApplication) {
    const support::TestApplication shared("Host");
    const auto listener = makeHandle<Witness>();
    EXPECT_FALSE(Client::create("AccessEntry:no such endpoint", Cloud::AppKey, listener));
    EXPECT_FALSE(Client::create("AccessEntry:no such endpoint", Cloud::AppKey, listener, &*shared));

    for (int turn = 0; turn < 2; ++turn) {
        const Device device(cloud, Cloud::AppKey, listener, &*shared);
        signIn(device);
        ASSERT_TRUE(device.reaches(Connected));
        device->close();
        EXPECT_EQ(device.state(), Idle);
        EXPECT_TRUE(eventually([&] { return !cloud.isOnline("ann"); }));
    }
    EXPECT_FALSE(shared->isShutdown());
}

TEST_F(Life, DrivesItsSchedulersToTheEnd) {
    const Device device(cloud);
    const auto stays = makeHandle<Passenger>(), leaves = makeHandle<Passenger>();
    for (const auto& scheduler : {stays, stays, leaves})
        device->addScheduler(scheduler);
    connect(device);
    device->removeScheduler(leaves);
    device->setNetworkChanged();
    ASSERT_TRUE(stays->gets("status 2", 2));
    device->close();

    EXPECT_GT(stays->count("tick"), 0);
    EXPECT_EQ(stays->count("network"), 1);
    EXPECT_EQ(stays->lines().back(), "shutdown");
    EXPECT_EQ(leaves->count("network") + leaves->count("shutdown"), 0);
}

TEST_F(Life, LeavesEveryOperationHarmlessAfterClose) {
    const Device device(cloud);
    connect(device);
    const Handle<Application> application = device->getApplication();
    const rtc::User::UserAgent user = device->createAgent("#User");
    device->close();

    EXPECT_TRUE(application->isShutdown());
    EXPECT_FALSE(user.setUserProps({}));
    signIn(device);
    device->setNetworkChanged();
    device->setClientBackground(false);
    EXPECT_EQ(device.state(), Idle);
    EXPECT_FALSE(device->getApplication() || device->createAgent("#User") || device->getUserEntryAgent());
    EXPECT_FALSE(device->checkRequests() || device->logout() || device->addMessageReceiver("*", device.heard));
}

/// Closes its client from the call-back of one kind.
struct Closer : Witness {
    explicit Closer(std::string_view kind) : kind(kind) {}

    void onStatusChanged(int status, int) override { closeIf(status == StatusConnected ? "tick" : "refresh"); }
    void onOnlineMessage(const String&, const StrStrMap&, const Stream&) override { closeIf("message"); }
    void closeIf(std::string_view happened) {
        if (const Handle<Client> closing = happened == kind ? std::move(client) : nullptr) {
            closing->close();
            add("closed");
        }
    }

    const std::string_view kind;
    Handle<Client> client;
};

TEST_F(Life, CanBeEndedFromAnyCallBack) {
    for (const char* kind : {"tick", "refresh", "message", "completion"}) {
        SCOPED_TRACE(kind);
        const auto closer = makeHandle<Closer>(kind);
        const Device device(cloud, Cloud::AppKey, closer);
        const Handle<Application> application = device->getApplication();
        device->addMessageReceiver("*", closer);
        connect(device);
        closer->client = device.client;

        if (closer->kind == "message")
            cloud.pushMessage("ann", "news", {});
        else if (closer->kind == "completion")
            rtc::User::UserAgent(device->createAgent("#User"))
                .setUserProps_begin(makeAsync([=](int, const auto&) { closer->closeIf("completion"); }), {});
        else
            device->setNetworkChanged();
        EXPECT_TRUE(closer->gets("closed"));
        EXPECT_TRUE(eventually([&] { return application->isShutdown(); }));
    }
}

TEST(Names, AreWaitedForByNoOperation) {
    rtc::DrivenClock clock(rtc::DrivenClock::Running);
    support::SlowNames names;
    Cloud cloud({.protocol = "sudp -pt -m cloud.example"});
    cloud.createAccount("ann", "secret");
    const auto useAll = [](const Device& device) {
        device->startConnect("ann", "<>", "secret");
        device->setNetworkChanged();
        device->setClientBackground(true);
        device->setClientBackground(false);
        device->refresh();
    };
    const Device device(cloud);
    useAll(device);
    EXPECT_TRUE(eventually([&] { return names.lookups() > 0; }));
    names.answer();
    ASSERT_TRUE(device.reaches(Connected));

    // The old addresses will do until there are others.
    names.hang();
    clock.advance(40min);
    useAll(device);
    EXPECT_TRUE(device.reaches(Connected));

    const Device newcomer(cloud);
    useAll(newcomer);
    newcomer->close();
    device->logout();
    device->close();
}

// Over UDP and in real time, as the app has it.
TEST(Traffic, GoesOnWhileTheClientSignsInAndOutAndCloses) {
    Cloud cloud;
    cloud.createAccount("ann", "secret");
    const Device device(cloud);
    device->addMessageReceiver("*", device.heard);
    const auto outcomes = std::make_shared<Journal>();

    const auto repeat = [](auto work) {
        return std::jthread([work](const std::stop_token& stop) {
            for (int turn = 0; !stop.stop_requested(); ++turn, std::this_thread::sleep_for(2ms))
                work(turn);
        });
    };
    const std::jthread calling = repeat([&](int turn) {
        const rtc::User::UserAgent user = device->createAgent("#User");
        user.setUserProps_begin(makeAsync([=](int result, const auto& reply) {
                                    outcomes->add(rtc::User::UserAgent::setUserProps_end(result, reply) ? "served"
                                                                                                        : "failed");
                                }),
                                {{"turn", String(turn)}});
        device->removeAgent(user.objectAgent());
        device->setClientProperty("turn", String(turn));
    });
    const std::jthread pushing = repeat([&](int) {
        cloud.pushMessage("ann", "now", {});
        cloud.storeMessage("ann", "later", {});
        device->checkRequests();
    });

    const auto expectTraffic = [&] {
        const int served = outcomes->count("served"), online = device.heard->count("online");
        EXPECT_TRUE(outcomes->gets("served", served + 3) && device.heard->gets("online", online + 3));
    };
    for (int round = 0; round < 3; ++round) {
        device->startConnect("ann", "<>", "secret");
        expectTraffic();
        device->setNetworkChanged();
        expectTraffic();
        if (round < 2)
            device->logout();
    }
    const std::jthread closing([&] { device->close(); });
    device->close();
    EXPECT_FALSE(device->getApplication());
}

} // namespace
} // namespace Client::test
