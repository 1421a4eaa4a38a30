#include "rtc/src/dravel/Dravel.h"

#include "rtc/src/clock/Clock.h"
#include "rtc/src/dravel/Socket.h"
#include "tests/support/Eventually.h"

#include <gmock/gmock.h>
#include <mutex>
#include <netinet/in.h>
#include <zmq.h>

using namespace dravel;
using namespace std::literals;
using rtc::asBytes;
using testing::ElementsAre;

namespace {

/// A ZeroMQ socket of the far side, on a free port.
struct Listener : Socket {
    Listener(const Context& context, int type) : Socket(context, type) {
        set(ZMQ_LINGER, 0);
        bind("tcp://127.0.0.1:*");
        char text[64];
        size_t size = sizeof text;
        zmq_getsockopt(handle(), ZMQ_LAST_ENDPOINT, text, &size);
        address = text;
    }

    Frames next() {
        std::optional<Frames> frames;
        EXPECT_TRUE(support::eventually([&] { return (frames = receive()).has_value(); }));
        return frames.value_or(Frames());
    }
    std::string withoutHost() const { return "tcp://*" + address.substr(address.rfind(':')); }

    std::string address;
};

struct Hub {
    Hub() {
        sockaddr_in own{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
        socklen_t size = sizeof own;
        EXPECT_EQ(bind(descriptor, reinterpret_cast<sockaddr*>(&own), size), 0);
        getsockname(descriptor, reinterpret_cast<sockaddr*>(&own), &size);
        address = "udp://*:" + std::to_string(ntohs(own.sin_port));
    }
    ~Hub() { close(descriptor); }

    /// Passes over the repeats of a registration that has been seen.
    std::string next() {
        std::string packet;
        EXPECT_TRUE(support::eventually([&] {
            char buffer[4000];
            socklen_t size = sizeof actor;
            const ssize_t length = recvfrom(descriptor, buffer, sizeof buffer, 0, &actor, &size);
            packet.assign(buffer, std::max<ssize_t>(length, 0));
            return length > 0 && packet != registration;
        }));
        return packet;
    }
    void send(std::string_view packet) const {
        sendto(descriptor, packet.data(), packet.size(), 0, &actor, sizeof actor);
    }

    const int descriptor = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK, 0);
    std::string address;
    std::string registration;
    sockaddr actor{};
};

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

    /// Takes the actor through the lobby and the hub, where it becomes "a1" with the id 7.
    void admit() {
        EXPECT_THAT(server.next(), ElementsAre("ann", "\0"s, "/hall"));
        server.send({"ann", "a1", published.withoutHost(), publications.withoutHost()});
        server.send({"ann", hub.address});
        hub.registration = hub.next();
        EXPECT_EQ(hub.registration, "\0\0\0\0\2a1"s);
        hub.send("....\7\0\0\0zz"s);
        hub.send("....\7\0\0\0a1"s);
        EXPECT_THAT(take(1), ElementsAre("datagram from a1: "));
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

TEST_F(Dravel, AnActorIsDeadAfterAMalformedWelcome) {
    const auto actor = newActor();
    server.next();
    server.send({"ann", "a1"});
    EXPECT_TRUE(support::eventually([&] { return actor->send(true, "room", asBytes("x")) == Dead; }));
}

} // namespace
