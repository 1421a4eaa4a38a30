#include "rtc/src/Common/net/Keystream.h"
#include "tests/rtc/Common/transport/Rig.h"

#include <bzlib.h>

namespace Common::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::StartsWith;

using TcpWire = Rig;

/// What stands around the argument in the request of a TestCall.
constexpr size_t RequestOverhead = 43;

std::string bzip(std::string plain) {
    std::string zipped(plain.size() / 8 + 1000, 0);
    auto size = unsigned(zipped.size());
    EXPECT_EQ(BZ2_bzBuffToBuffCompress(zipped.data(), &size, plain.data(), unsigned(plain.size()), 1, 0, 0), BZ_OK);
    return zipped.substr(0, size);
}

TEST_F(TcpWire, ARequestGoesOutByteForByteAndItsReplyCountsOnce) {
    const Wire wire = open();
    const auto outgoing = makeHandle<TestCall>("hi");
    outgoing->callParams = {{"account", "ann"}, {"__magic", "m"}, {"host", "h"}, {"id", "obj"}};
    ASSERT_TRUE(wire.connection->addCall(outgoing, false));

    const Texts frames = sent(wire);
    ASSERT_THAT(frames, SizeIs(1));
    const int id = idOf(frames[0]);
    EXPECT_EQ(frames[0], "\xFF\xFF\0\0"s + int32(id) + int32(4) + counted("id") + counted("obj") + counted("host") +
                             counted("h") + counted("__magic") + counted("m") + counted("account") + counted("ann") +
                             counted("echo") + counted(params("hi")));
    EXPECT_FALSE(wire.connection->hasReplied());

    wire.receive(frame(1, reply(id ^ 1, 0, counted("other"))) + frame(1, reply(id, 0, counted("first"))) +
                 frame(1, reply(id, 0, counted("second"))));
    EXPECT_THAT(resultsOf(outgoing), ElementsAre("0:first"));
    EXPECT_TRUE(wire.connection->hasReplied());
    EXPECT_THAT(log.take(), IsEmpty());
}

TEST_F(TcpWire, ALoneCallOnAQuietConnectionNeedsNoProcessor) {
    const Wire wire = open();
    const auto outgoing = call(wire);
    const Texts frames = framesOf(wire.sender->writes.take().at(0));
    wire.receive(frame(1, reply(idOf(frames.at(0)), 0, counted("quick"))));
    EXPECT_THAT(outgoing->results.take(), ElementsAre("0:quick"));
    manager->schd();
    EXPECT_EQ(statistic("EventManager.MaxCreateThreads"), 0);
}

TEST_F(TcpWire, FramesAreFoundHoweverTheBytesAreCutAndTheirRepliesShareAWrite) {
    const Wire wire = open();
    wire.connection->addServer("obj", makeHandle<EchoServer>());
    const std::string bytes = frame(0, request(1, "obj", "echo", "a")) + frame(0, request(2, "obj", "echo", "b"));
    const std::string replies =
        frame(1, reply(1, 0, counted("a") + counted(""))) + frame(1, reply(2, 0, counted("b") + counted("")));

    wire.receive(bytes);
    settle();
    EXPECT_THAT(wire.sender->writes.take(), ElementsAre(replies));
    for (const char byte : bytes)
        wire.receive({byte});
    EXPECT_EQ(sent(wire), framesOf(replies));
}

TEST_F(TcpWire, LongCallDataTravelsInPieces) {
    const std::pair<size_t, std::vector<size_t>> cases[] = {
        {65536, {65536}}, {65537, {32770, 32771}}, {200000, {65536, 65536, 34466, 34466}}};
    const Wire client = open(), server = open();
    server.connection->addServer("obj", makeHandle<EchoServer>());
    for (const auto& [size, pieces] : cases) {
        const std::string argument = noise(size - RequestOverhead);
        const auto outgoing = call(client, argument);
        const Texts frames = sent(client);
        ASSERT_EQ(frames.size(), pieces.size());
        for (size_t i = 0; i < frames.size(); ++i) {
            EXPECT_EQ(frames[i].size() - 3, pieces[i]);
            EXPECT_EQ(frames[i][2], i > 0 ? 3 : pieces.size() > 1 ? 0x20 : 0);
            server.receive(counted(frames[i]));
        }
        EXPECT_TRUE(pieces.size() == 1 || frames[0].substr(3, 4) == int32(size));
        for (const std::string& content : sent(server))
            client.receive(counted(content));
        EXPECT_TRUE(resultsOf(outgoing) == Texts{"0:" + argument});
    }
}

TEST_F(TcpWire, AnotherUnitEndsAHalfReceivedPayload) {
    const Wire wire = open();
    wire.receive(frame(0x20, int32(10) + "half") + frame(2) + frame(14) + frame(7));
    EXPECT_THAT(sent(wire), ElementsAre("\xFF\xFF\x0E"));
    EXPECT_THAT(log.take(), ElementsAre("ConnectionI::__recvFragData frag not completed:wire:/0->peer/7",
                                        "ConnectionI::__recvCallData unknown type:7:wire:/0->peer/7"));
    EXPECT_FALSE(wire.connection->isReleased());
}

TEST_F(TcpWire, WhatCannotBeDecodedClosesTheConnection) {
    const std::string zipped = bzip(std::string(500, 'a'));
    const std::pair<std::string, const char*> cases[] = {
        {int32(0), "TcpConnectionI::__onRecvData invalid dataLen:0:"},
        {int32(67108865), "TcpConnectionI::__onRecvData invalid dataLen:67108865:"},
        {frame(3, "x"), "ConnectionI::__recvFragData data too big:"},
        {frame(0x20, int32(3) + "ab") + frame(3, "cd"), "ConnectionI::__recvFragData data too big:"},
        {frame(0x20, "abc"), "ConnectionI::__recvFragData data too small:"},
        {frame(0x20, int32(0)), "ConnectionI::__recvFragData invalid length:"},
        {frame(0x20, int32(67108864) + "a"), "ConnectionI::__recvFragData invalid length:"},
        {frame(0x20, int32(2) + "ab"), "ConnectionI::__recvFragData invalid length:"},
        {frame(0x10, int32(0) + zipped), "ConnectionI::unzipData invalid length:0:"},
        {frame(0x10, int32(67107840) + zipped), "ConnectionI::unzipData invalid length:67107840:"},
        {frame(0x10, int32(499) + zipped), "ConnectionI::unzipData invalid stream:"},
        {frame(0x10, int32(67107839) + zipped), "ConnectionI::unzipData invalid stream:"},
        {frame(0x10, int32(500) + zipped + "x"), "ConnectionI::unzipData invalid stream:"},
        {frame(0, "\0"s + int32(1) + int32(0x7FFFFFFF)), "ConnectionI::__onRecvRequest invalid data:"},
        {frame(1, "\0"s + int32(1)), "ConnectionI::__onRecvReply invalid data:"},
    };
    for (const auto& [bytes, line] : cases) {
        const Wire wire = open();
        wire.receive(bytes + frame(2));
        EXPECT_THAT(sent(wire), IsEmpty()) << line;
        EXPECT_THAT(log.take(), ElementsAre(StartsWith(line)));
        EXPECT_TRUE(wire.sender->closed) << line;
    }
}

TEST_F(TcpWire, CompressionIsUsedFromTheThresholdOnAndOnlyWhenItPays) {
    const struct {
        int threshold;
        std::string argument;
        bool zipped;
    } cases[] = {
        {-1, std::string(5000, 'a'), false},
        {1000, std::string(999 - RequestOverhead, 'a'), false},
        {1000, std::string(1000 - RequestOverhead, 'a'), true},
        {0, std::string(5000, 'a'), true},
        {1000, noise(5000), false},
    };
    for (const auto& [threshold, argument, zipped] : cases) {
        const Wire wire = open("tcp", threshold);
        call(wire, argument);
        const std::string content = sent(wire).at(0);
        EXPECT_EQ(content[2], zipped ? 0x10 : 0) << threshold << " " << argument.size();
        EXPECT_EQ(content.substr(3, 8) == int32(argument.size() + RequestOverhead) + "BZh1", zipped);
    }

    const Wire wire = open();
    wire.connection->addServer("obj", makeHandle<EchoServer>());
    const std::string argument(60000, 'z');
    const std::string message = request(1, "obj", "echo", argument) + std::string(300000, 0);
    wire.receive(frame(0x10, int32(message.size()) + bzip(message)));
    EXPECT_TRUE(answerOf(sent(wire).at(0)) == "0:" + argument);
}

TEST_F(TcpWire, ScramblingStartsWithASeedAndRunsOnAcrossUnits) {
    const Wire wire = open("stcp");
    wire.connection->addServer("obj", makeHandle<EchoServer>());
    const auto apply = [](Keystream& keys, std::string bytes) {
        keys.apply(bytes.data(), bytes.data(), bytes.size());
        return bytes;
    };
    Keystream ours(77);
    wire.receive(frame(2, int32(77)));
    const std::string first = sent(wire).at(0);
    ASSERT_THAT(first, SizeIs(7));
    EXPECT_EQ(first[2], 14);
    Keystream theirs(rtc::loadBigEndian<uint32_t>(&first[3]));

    for (const bool refused : {false, true, false}) {
        // What the socket did not take must not move the keystream.
        wire.sender->refuses = refused;
        wire.receive(frame(0, apply(ours, request(5, "obj", "echo", "abc"))));
        const Texts frames = sent(wire);
        if (!refused) {
            EXPECT_EQ(apply(theirs, frames.at(0).substr(3)), reply(5, 0, counted("abc") + counted("")));
        }
    }

    const Wire seedless = open("stcp");
    seedless.receive(frame(2));
    EXPECT_THAT(logged("TcpConnectionI::recv too small data:"), SizeIs(1));
    EXPECT_TRUE(seedless.sender->closed);
}

TEST_F(TcpWire, RawDataIsKeptApartFromCallData) {
    const std::pair<std::string, std::string> cases[] = {
        {"abc", "abc"}, {"\xFF", "\xFF"}, {"\xFF\xFF", "\xFF\xFF\xFF"}, {"\xFF\xFF\x02", "\xFF\xFF\xFF\x02"}};
    for (const std::string protocol : {"tcp", "stcp", "udp"}) {
        const Wire wire = open(protocol.c_str());
        const auto observer = makeHandle<Observer>();
        wire.connection->setDataReceiver(observer, true);
        const auto wrap = [&](const std::string& bytes) { return protocol == "udp" ? bytes : counted(bytes); };
        Texts expected;
        for (const auto& [data, onWire] : cases) {
            EXPECT_TRUE(wire.connection->sendData(toStream(data)));
            EXPECT_THAT(wire.sender->writes.take(), ElementsAre(wrap(onWire)));
            wire.receive(wrap(onWire));
            expected.push_back(data);
        }
        wire.receive(wrap(expected.emplace_back("\xFF\xFF")));
        settle();
        EXPECT_EQ(observer->seen.take(), expected) << protocol;
        EXPECT_FALSE(wire.connection->sendData({}));
        wire.connection->release();
        EXPECT_FALSE(wire.connection->sendData(toStream("late")));
    }
}

TEST_F(TcpWire, RawDataWithoutAReceiverIsLoggedEveryHundredth) {
    const Wire wire = open();
    for (int i = 0; i < 201; ++i)
        wire.receive(counted("x"));
    EXPECT_THAT(logged("ExecuterRecvDataI::execute no receiver:"), SizeIs(3));
}

TEST_F(TcpWire, APeerThatSendsFasterThanItIsServedIsCutOff) {
    const Wire wire = open();
    std::string flood;
    for (size_t i = 0; i < Backlog::Limit / 500; ++i)
        flood += counted("x");
    wire.receive(flood);
    EXPECT_THAT(logged("backlog full"), SizeIs(1));
    EXPECT_TRUE(wire.sender->closed);
}

} // namespace
} // namespace Common::test
