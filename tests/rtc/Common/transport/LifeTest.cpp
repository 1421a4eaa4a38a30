#include "Common/NetStream.h"
#include "tests/rtc/Common/transport/Rig.h"

namespace Common::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

using Life = Rig;

const std::string CheckAlive = "\xFF\xFF\x02";
const std::string Released = "\xFF\xFF\x04";
const std::string Closed = "2:agent-error:connection closed:wire:/0->peer/7";
const std::string SendFailed = "2:agent-error:connection send failed:wire:/0->peer/7";

TEST_F(Life, ACallTimesOutByItsOwnTimeOrByTheConnections) {
    const Wire wire = open();
    wire.connection->setTimeout(15);
    const auto hasty = call(wire, "", 0), usual = call(wire, "", 10000), patient = call(wire, "", 60000);
    const auto after = [&](std::chrono::milliseconds span, const Handle<TestCall>& call) {
        pass(span);
        return resultsOf(call);
    };
    EXPECT_THAT(after(3000ms, hasty), IsEmpty());
    EXPECT_THAT(after(2999ms, hasty), IsEmpty());
    EXPECT_THAT(after(1ms, hasty), ElementsAre("5:agent-error:request timeout"));
    EXPECT_THAT(after(3000ms, usual), IsEmpty());
    EXPECT_THAT(after(2999ms, usual), IsEmpty());
    EXPECT_THAT(after(1ms, usual), ElementsAre("5:agent-error:request timeout"));
    EXPECT_THAT(after(3000ms, patient), ElementsAre("5:agent-error:connection timeout:wire:/0->peer/7"));
}

TEST_F(Life, ASilentPeerIsAskedAndHasThirtySecondsToAnswer) {
    const Wire wire = open();
    const auto waiting = call(wire);
    sent(wire);
    pass(8000ms);
    EXPECT_THAT(sent(wire), IsEmpty());
    pass(40s);
    EXPECT_THAT(sent(wire), ElementsAre(CheckAlive));
    wire.receive(frame(14));

    pass(8001ms);
    EXPECT_THAT(sent(wire), ElementsAre(CheckAlive));
    pass(29999ms);
    call(wire);
    EXPECT_THAT(sent(wire), SizeIs(1));
    EXPECT_FALSE(wire.connection->isReleased());
    pass(1ms);
    EXPECT_THAT(resultsOf(waiting), ElementsAre(Closed));
}

TEST_F(Life, OneThatNeverComesUpOrIsIdleIsClosed) {
    const Wire stuck = open("tcp", -1, false), idle = open();
    pass(6000ms);
    EXPECT_FALSE(stuck.sender->closed);
    pass(1ms);
    EXPECT_TRUE(stuck.sender->closed);
    pass(180s - 6002ms);
    EXPECT_FALSE(idle.sender->closed);
    pass(1ms);
    EXPECT_TRUE(idle.sender->closed);
}

TEST_F(Life, AReleasedOneTellsThePeerAndWaitsForItsRepliesUntilSixSecondsOfSilence) {
    const Wire wire = open();
    const auto observer = makeHandle<Observer>();
    wire.connection->setListener(observer);
    settle();
    EXPECT_THAT(observer->seen.take(), ElementsAre("up"));
    const auto answered = call(wire), unanswered = call(wire);
    const int id = idOf(sent(wire).at(0));
    wire.connection->release();
    wire.connection->release();
    EXPECT_FALSE(wire.connection->addCall(makeHandle<TestCall>(), false));
    EXPECT_THAT(sent(wire), ElementsAre(Released));
    EXPECT_THAT(observer->seen.take(), ElementsAre("down"));
    EXPECT_EQ(statistic("ConnectionManager.ReleaseConnections"), 1);

    const std::string slowReply = frame(1, reply(id, 0, counted("late")));
    for (const std::string& piece : {slowReply.substr(0, 10), slowReply.substr(10)}) {
        pass(5999ms);
        wire.receive(piece);
    }
    EXPECT_THAT(resultsOf(answered), ElementsAre("0:late"));
    pass(5999ms);
    EXPECT_THAT(resultsOf(unanswered), IsEmpty());
    pass(1ms);
    EXPECT_THAT(resultsOf(unanswered), ElementsAre(Closed));
    EXPECT_TRUE(wire.sender->closed);
    EXPECT_EQ(wire.connection->getSender()->send(toStream("x")), -1);
    EXPECT_EQ(statistic("ConnectionManager.ReleaseConnections"), 0);
}

TEST_F(Life, ThePeersResetRepeatsTheRequestsAndItsReleaseIsNotEchoed) {
    const Wire wire = open("tcp", -1, false);
    const auto observer = makeHandle<Observer>();
    wire.connection->setListener(observer);
    const auto outgoing = call(wire);
    const std::string first = sent(wire).at(0);
    wire.receive(frame(5));
    const std::string again = sent(wire).at(0);
    EXPECT_NE(idOf(again), idOf(first));
    EXPECT_EQ(again.substr(8), first.substr(8));
    EXPECT_EQ(wire.connection->getPairSwitches(), 2u);

    wire.receive(frame(4) + frame(1, reply(idOf(again), 0, counted("ok"))));
    EXPECT_THAT(sent(wire), IsEmpty());
    EXPECT_TRUE(wire.connection->isReleased());
    EXPECT_THAT(resultsOf(outgoing), ElementsAre("0:ok"));
    EXPECT_THAT(observer->seen.take(), ElementsAre("up", "down"));
}

TEST_F(Life, ARequestThatCannotBeSentFailsAtOnce) {
    const Wire wire = open();
    const auto huge = makeHandle<TestCall>();
    std::fill_n(huge->params.getTailBuf(MaxCallData), MaxCallData, 0);
    wire.connection->addCall(huge, false);
    EXPECT_THAT(resultsOf(huge), ElementsAre(SendFailed));

    wire.sender->refuses = true;
    const auto refused = call(wire);
    EXPECT_THAT(resultsOf(refused), ElementsAre(SendFailed));
    EXPECT_FALSE(wire.connection->isReleased());
}

TEST_F(Life, ACompletionMayUseTheConnectionThatFailedIt) {
    struct Meddler final : OutgoingCall {
        void cmdResult(int, const Stream&) override {
            connection->release();
            connection->removeServer("obj");
            manager->closeAll();
            refused = !connection->addCall(this, true);
        }
        Handle<ConnectionI> connection;
        ConnectionManagerI* manager = nullptr;
        bool refused = false;
    };
    const auto meddler = makeHandle<Meddler>();
    meddler->connection = open().connection;
    meddler->manager = manager.get();
    meddler->connection->addCall(meddler, false);
    meddler->connection->getNetReceiver()->onConnClose();
    settle();
    EXPECT_TRUE(meddler->refused);
}

TEST_F(Life, TheManagerCountsClosesAndRefuses) {
    const Wire tcp = open("stcp"), udp = open("sudp"), released = open();
    released.connection->release();
    EXPECT_EQ(udp.connection->getProtocol(), "sudp");
    EXPECT_EQ(statistic("ConnectionManager.InConnections"), 2);
    EXPECT_EQ(statistic("ConnectionManager.UdpConnections"), 1);
    EXPECT_FALSE(manager->createConnection("ftp", -1));
    EXPECT_FALSE(manager->getConnection("tcp -x", true));

    clock.advance(5s);
    manager->closeAll();
    settle();
    EXPECT_TRUE(tcp.sender->closed && udp.sender->closed && released.sender->closed);
    EXPECT_EQ(manager->resetTicks(), getCurTicks());
    clock.advance(2h);
    context->config.set("app.ConnectionManager.ConnectionTimeout", "1");
    EXPECT_EQ(statistic("ConnectionManager.ConnectionTimeout"), 6000);
    EXPECT_EQ(getCurTicks() - manager->resetTicks(), 3600000u);

    // One that gets its sender after everything has stopped must not stay open.
    const Wire late{manager->createConnection("tcp", -1), makeHandle<ScriptedSender>()};
    manager->deactivate();
    events->shutdown();
    late.connection->attachSender(late.sender);
    EXPECT_TRUE(late.sender->closed);
    EXPECT_FALSE(manager->createConnection("tcp", -1));
}

/// A UDP connection that gets no answer, with a TCP partner that is up.
struct Pair : Rig {
    Pair() {
        parent.connection->setListener(observer);
        parent.connection->setPairChild(child.connection);
        settle();
    }
    const Wire parent = open("udp"), child = open("tcp");
    const Handle<Observer> observer = makeHandle<Observer>();
};

TEST_F(Pair, TheChildTakesOverWhenThePeerIsHeardOverIt) {
    EXPECT_THAT(observer->seen.take(), ElementsAre("up"));
    const auto early = call(parent);
    pass(499ms);
    EXPECT_THAT(sent(child), IsEmpty());
    pass(1ms);
    EXPECT_THAT(sent(child), ElementsAre(CheckAlive));
    // So far it may only be a proxy that has accepted the child.
    pass(1s);
    EXPECT_THAT(sent(child), IsEmpty());
    EXPECT_EQ(parent.connection->getActiveSender(), parent.sender);
    child.receive(frame(14));
    pass(10ms);
    child.receive(frame(1, reply(idOf(sent(child).at(0)), 0, counted("over tcp"))));
    EXPECT_THAT(resultsOf(early), ElementsAre("0:over tcp"));
    EXPECT_TRUE(parent.connection->hasReplied());
    EXPECT_EQ(parent.connection->getActiveSender(), child.sender);
}

TEST_F(Pair, StaysOnUdpThroughAnOutageAndLeavesItWhenOnlyTcpAnswers) {
    // The peer has been heard over UDP.
    Handle<StreamReceiver>::dynamicCast(parent.connection)->onRecvData(0, toStream("\x05"));
    ASSERT_TRUE(parent.connection->sendData(toStream("raw")));
    pass(999ms);
    EXPECT_THAT(sent(child), IsEmpty());
    pass(1ms);
    EXPECT_THAT(sent(child), ElementsAre(CheckAlive));
    pass(20s);
    EXPECT_EQ(parent.connection->getActiveSender(), parent.sender);

    child.receive(frame(14));
    pass(10ms);
    EXPECT_THAT(sent(child), ElementsAre(CheckAlive));
    child.receive(frame(14));
    pass(2000ms);
    EXPECT_EQ(parent.connection->getActiveSender(), child.sender);
}

TEST_F(Life, ALostParentLivesOnThroughItsChildAndEndsWithIt) {
    const Wire parent = open("udp");
    const auto early = call(parent);
    settle();
    clock.advance(6100ms);
    const Wire child = open("tcp");
    parent.connection->setPairChild(child.connection);
    const auto observer = makeHandle<Observer>();
    parent.connection->setListener(observer);
    ASSERT_TRUE(sweepUntil([&] { return !sent(child).empty(); }));

    const auto late = call(parent);
    EXPECT_TRUE(parent.connection->sendData(toStream("raw")));
    EXPECT_THAT(sent(child), SizeIs(2));
    EXPECT_FALSE(parent.connection->isReleased());
    EXPECT_THAT(observer->seen.take(), ElementsAre("up"));

    child.connection->getNetReceiver()->onConnClose();
    EXPECT_THAT(resultsOf(early), ElementsAre(Closed));
    EXPECT_THAT(resultsOf(late), ElementsAre(Closed));
    EXPECT_TRUE(parent.sender->closed);
    EXPECT_THAT(observer->seen.take(), ElementsAre("down"));
}

TEST_F(Pair, TheChildServesWithWhatIsBoundToTheParentAndEndsWithIt) {
    parent.connection->addServer("obj", makeHandle<EchoServer>());
    parent.connection->setDataReceiver(observer, false);
    child.receive(frame(0, request(1, "obj", "echo", "a")) + counted("raw"));
    EXPECT_EQ(answerOf(sent(child).at(0)), "0:a");
    EXPECT_THAT(observer->seen.take(), ElementsAre("up", "raw"));

    clock.advance(170s);
    parent.receive("keeps the parent busy");
    pass(20s);
    EXPECT_FALSE(child.connection->isReleased());
    parent.connection->release();
    EXPECT_THAT(sent(child), ElementsAre(Released));
}

TEST_F(Pair, NeitherIsIdleWhileTheOtherIsNot) {
    for (const Wire& busy : {child, parent, child}) {
        pass(170s);
        busy.receive("\0\0\0\1x"s);
    }
    pass(170s);
    EXPECT_FALSE(parent.connection->isReleased());
    pass(10s);
    EXPECT_TRUE(parent.sender->closed && child.sender->closed);
}

TEST_F(Life, AnIdleChildIsProbedWhileTheParentCarriesTheTraffic) {
    const Wire main = open(), spare = open();
    main.connection->setPairChild(spare.connection);
    pass(60s);
    main.connection->sendData(toStream("raw"));
    pass(10ms);
    EXPECT_THAT(sent(spare), ElementsAre(CheckAlive));
    pass(10ms);
    EXPECT_FALSE(spare.connection->isReleased());
}

TEST_F(Life, ARefusedRequestGetsOneTryOnThePartner) {
    const Wire main = open(), spare = open();
    main.connection->setPairChild(spare.connection);
    main.sender->refuses = true;
    call(main);
    EXPECT_THAT(sent(spare), SizeIs(1));
    spare.sender->refuses = true;
    EXPECT_THAT(resultsOf(call(main)), ElementsAre(SendFailed));
}

} // namespace
} // namespace Common::test
