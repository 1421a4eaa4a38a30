#include "rtc/src/dravel/Dravel.h"

#include "rtc/src/clock/Clock.h"
#include "tests/rtc/dravel/FarSide.h"
#include "tests/support/Eventually.h"
#include "tests/support/NoThreads.h"

#include <gmock/gmock.h>
#include <mutex>

using namespace dravel;
using namespace std::literals;
using rtc::asBytes;
using support::Hub;
using support::Listener;
using testing::ElementsAre;

namespace {

struct Dravel : testing::Test {
    Callback note(const std::string& kind) {
        return [this, kind](const std::string& from, rtc::ByteSpan data) {
            const std::lock_guard lock(mutex);
            heard.push_back(kind + " from " + from + ": " + std::string(rtc::asText(data)));
        };
    }

    std::vector<std::string> take(size_t count) {
        EXPECT_TRUE(support::eventually([&] {
            const std::lock_guard lock(mutex);
            return heard.size() >= count;
        }));
        const std::lock_guard lock(mutex);
        return std::exchange(heard, {});
    }

    /// Takes the actor through the lobby and the hub, where it becomes "a1" with the id 7. The lobby sends it the
    /// `message` before each of its answers.
    void admit(const Frames& message = {}) {
        EXPECT_THAT(server.next(), ElementsAre("ann", "\0"s, "/hall"));
        for (const Frames& answer :
             {Frames{"ann", "a1", published.withoutHost(), publications.withoutHost()}, {"ann", hub.address}}) {
            if (!message.empty())
                server.send(message);
            server.send(answer);
        }
        hub.registration = hub.next();
        EXPECT_EQ(hub.registration, "\0\0\0\0\2a1"s);
        hub.send("....\7\0\0\0zz"s);
        hub.send("....\7\0\0\0a1"s);
        if (message.empty()) {
            EXPECT_THAT(take(1), ElementsAre("datagram from a1: "));
        }
    }
    std::unique_ptr<dravel_t> newActor() { return dravel_new_actor("ann", server.address, "/hall", 1, callbacks); }

    std::mutex mutex;
    std::vector<std::string> heard;
    const Callbacks callbacks{note("message"), note("datagram"), note("publication")};
    const Context context = makeContext(1);
    Listener server{context, ZMQ_ROUTER};
    Listener published{context, ZMQ_SUB};
    Listener publications{context, ZMQ_XPUB};
    Hub hub;
};

TEST_F(Dravel, APeerTellsMessagesFromDatagramsByAnEmptyLastFrame) {
    const auto peer = dravel_new_peer("?ann", " " + server.address + "\r\n", 1, callbacks);
    EXPECT_EQ(peer->send(true, "", asBytes("join")), Sent);
    EXPECT_EQ(peer->send(false, "room", asBytes("rtp")), Sent);
    EXPECT_EQ(peer->send(false, "", asBytes("rtp")), Refused);
    EXPECT_EQ(peer->publish("news", asBytes("x")), Refused);
    EXPECT_THAT(server.next(), ElementsAre("?ann", "", "join", ""));
    EXPECT_THAT(server.next(), ElementsAre("?ann", "room", "rtp"));

    for (const Frames& frames : {Frames{"?ann", "alone"},
                                 {"?ann", "room", "a", "not empty"},
                                 {"?ann", std::string(512, 'n'), "b"},
                                 {"?ann", "room", "c", ""},
                                 {"?ann", "room", "d"}})
        server.send(frames);
    EXPECT_THAT(take(2), ElementsAre("message from room: c", "datagram from room: d"));
}

TEST_F(Dravel, InvalidArgumentsGiveNoTransport) {
    EXPECT_FALSE(dravel_new_peer("", server.address, 1, callbacks));
    EXPECT_FALSE(dravel_new_peer("?ann", server.address, 0, callbacks));
    EXPECT_FALSE(dravel_new_peer("?ann", "nowhere", 1, callbacks));
    EXPECT_FALSE(dravel_new_actor("ann", server.address, "hall", 1, callbacks));
    for (const char* lobby : {"tcp://:1", "tcp://127.0.0.1:", "tcp://127.0.0.1", "127.0.0.1:1"})
        EXPECT_FALSE(dravel_new_actor("ann", lobby, "/", 1, callbacks)) << lobby;
}

TEST_F(Dravel, WithoutThreadsThereIsNoTransport) {
    const auto peer = [&] { return dravel_new_peer("?ann", server.address, 1, callbacks); };
    const auto expectNone = [&] {
        const support::NoThreads exhausted;
        EXPECT_FALSE(peer());
        EXPECT_FALSE(newActor());
    };
    expectNone();
    // The next peer shares ZeroMQ's threads with this one.
    const auto first = peer();
    ASSERT_TRUE(first);
    expectNone();
}

TEST_F(Dravel, EitherEndsAlthoughTheFarSideTakesNothing) {
    const std::string deserted = Listener(context, ZMQ_ROUTER).address;
    const auto actor = dravel_new_actor("ann", deserted, "/", 1, callbacks);
    const auto peer = dravel_new_peer("?ann", deserted, 1, callbacks);
    for (int count = 0; count < 3000; ++count)
        ASSERT_EQ(peer->send(true, "room", asBytes("x")), Sent);
}

TEST_F(Dravel, AnActorsMessagesWaitForTheLobbyAndPublicationsFollowItsTopics) {
    const auto actor = newActor();
    EXPECT_EQ(actor->send(true, "room", asBytes("join")), Waiting);
    EXPECT_EQ(actor->send(false, "room", asBytes("rtp")), Refused);
    admit();
    EXPECT_THAT(server.next(), ElementsAre("ann", "room", "join"));
    server.send({"ann", "alone"});
    server.send({"ann", "room", "joined"});
    EXPECT_THAT(take(1), ElementsAre("message from room: joined"));

    EXPECT_THAT(publications.next(), ElementsAre("\1a1"));
    actor->subscribe("news");
    EXPECT_THAT(publications.next(), ElementsAre("\1news"));
    publications.send({"news", std::string(2001, 'x')});
    publications.send({"news", "in ", "pieces"});
    EXPECT_THAT(take(1), ElementsAre("publication from news: in pieces"));
    actor->unsubscribe("news");
    EXPECT_THAT(publications.next(), ElementsAre("\0news"s));

    // A publisher drops what it is given until the subscription has reached it.
    published.set(ZMQ_SUBSCRIBE, "");
    EXPECT_TRUE(support::eventually(
        [&] {
            return published.receive() == Frames{"mine", "hello"};
        },
        [&] { actor->publish("mine", asBytes("hello")); }));
}

TEST_F(Dravel, AnActorLearnsTheHubsIdsAndKeepsItsPlaceThere) {
    rtc::DrivenClock clock;
    const auto actor = newActor();
    admit();
    EXPECT_EQ(actor->send(false, "a1", asBytes("x")), Refused);
    EXPECT_EQ(actor->send(false, std::string(256, 'n'), asBytes("x")), Refused);
    EXPECT_EQ(actor->send(false, "bob", rtc::Bytes(1993)), Refused);
    EXPECT_EQ(actor->send(false, "bob", asBytes("hi")), Sent);
    EXPECT_EQ(hub.next(), "\0\0\0\0\3bobhi"s);

    hub.send("\x09\0\0\0who"s);
    EXPECT_EQ(hub.next(), "\7\0\0\0\x09\0\0\0who"s);
    hub.send("\7\0\0\0\x09\0\0\0bob"s);
    hub.send("\x09\0\0\0me"s);
    EXPECT_THAT(take(1), ElementsAre("datagram from bob: me"));
    actor->send(false, "bob", asBytes("hi"));
    EXPECT_EQ(hub.next(), "\x09\0\0\0hi"s);

    clock.advance(17s);
    EXPECT_EQ(hub.next(), "\7\0\0\0"s);
}

TEST_F(Dravel, AnActorThatJoinsAgainHearsWhoeverStillWritesToIt) {
    const auto actor = newActor();
    admit({"ann", "bob", "hi"});
    EXPECT_THAT(take(3), ElementsAre("message from bob: hi", "message from bob: hi", "datagram from a1: "));
}

TEST_F(Dravel, AnActorIsDeadAfterAMalformedWelcome) {
    const auto actor = newActor();
    server.next();
    server.send({"ann", "a1"});
    EXPECT_TRUE(support::eventually([&] { return actor->send(true, "room", asBytes("x")) == Dead; }));
}

} // namespace
