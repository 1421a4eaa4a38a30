#include "peers/link/ClientLink.h"
#include "tests/rtc/Common/net/NetFixture.h"
#include "tests/support/Program.h"

namespace Common {
namespace {

using peers::LinkFaults;

/// A server for UDP, which echoes over TCP as well, and a client beyond the link.
struct Link : NetTest {
    End open(const char* protocol) {
        const auto heard = makeHandle<Recorder>();
        const String standIn(link.standInFor(Loopback));
        return {heard, driver->connect(protocol, "", 0, standIn, portOf(server.sender), heard)};
    }

    /// When it returns, the link has dealt with all datagrams of before.
    void exchange(const End& connection) {
        for (int time = 0; time < 3; ++time) {
            const size_t heard = connection.heard->received;
            sendText(connection.sender, ".");
            connection.heard->await(heard + 1);
        }
    }

    // Free for TCP too, which a port that the system gives out needn't be.
    End server = listen("udp", Recorder::Keep, Loopback, support::freeUdpPortPair());
    const End echo = listen("tcp", Recorder::Echo, Loopback, portOf(server.sender));
    peers::ClientLink link{{{.protocol = "udp", .host = Loopback, .port = portOf(server.sender), .options = {}}}};
    const End udp = open("udp");
    const End tcp = open("tcp");
};

TEST_F(Link, LosesDatagramsInEitherDirectionWhileTcpPasses) {
    const LinkFaults none, blocked{.blocksDatagrams = true}, tunnel{.largestPacket = 1280};
    const std::string fits(1252, 'f'), large(1253, 'l'), last = "last";
    const struct {
        LinkFaults up, down;
        Texts arriveUp, arriveDown;
    } cases[] = {{none, none, {large, fits, last}, {large, fits, last}},
                 {blocked, none, {last}, {large, fits, last}},
                 {none, blocked, {large, fits, last}, {last}},
                 {tunnel, none, {fits, last}, {large, fits, last}},
                 {none, tunnel, {large, fits, last}, {fits, last}}};
    Texts up, down;
    sendText(udp.sender, up.emplace_back("first"));
    const Handle<Recorder> peer = server.heard->awaitPeer(0);
    for (const auto& row : cases) {
        link.setFaults(row.up, row.down);
        for (const std::string& text : {large, fits}) {
            sendText(udp.sender, text);
            sendText(peer->sender, text);
        }
        exchange(tcp);
        link.setFaults(none);
        sendText(udp.sender, last);
        sendText(peer->sender, last);
        up.insert(up.end(), row.arriveUp.begin(), row.arriveUp.end());
        down.insert(down.end(), row.arriveDown.begin(), row.arriveDown.end());
        EXPECT_TRUE(eventually([&] { return peer->pieces().size() >= up.size(); }));
        EXPECT_TRUE(eventually([&] { return udp.heard->pieces().size() >= down.size(); }));
        ASSERT_EQ(peer->pieces(), up);
        ASSERT_EQ(udp.heard->pieces(), down);
    }
}

TEST_F(Link, ForgetsTheClientsPorts) {
    sendText(udp.sender, "before");
    const Handle<Recorder> before = server.heard->awaitPeer(0);
    link.renewPorts();
    sendText(before->sender, "lost");
    sendText(udp.sender, "after");
    const Handle<Recorder> after = server.heard->awaitPeer(1);
    EXPECT_EQ(after->await(5), "after");
    sendText(after->sender, "found");
    EXPECT_EQ(udp.heard->await(5), "found");
    exchange(tcp);

    const size_t heard = tcp.heard->received;
    link.renewPorts(/*breaksConnections=*/true);
    sendText(tcp.sender, "lost");
    exchange(open("tcp"));
    EXPECT_EQ(tcp.heard->received, heard);
    EXPECT_EQ(tcp.heard->connClose, 0);
}

} // namespace
} // namespace Common
