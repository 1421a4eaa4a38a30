#include "rtc/external/src/Account/Account.h"
#include "rtc/external/src/Client/ClientServers.h"
#include "tests/rtc/external/Client/core/Fixture.h"

#include <future>

namespace Client::test {
namespace {

using Messages = ClientTest;

Stream bytes(const String& text) {
    return Stream(text);
}

TEST_F(Messages, GoToTheNearestReceiver) {
    const Device device(cloud);
    connect(device);
    std::map<std::string, Handle<Witness>> receivers;
    for (const char* name : {"a.b.c", "a.b.*", "a.*", "*"})
        ASSERT_TRUE(device->addMessageReceiver(name, receivers[name] = makeHandle<Witness>()));
    EXPECT_FALSE(device->addMessageReceiver("*", device.heard));

    const MessageReceiverAgent client = cloud.relayAgent("ann", "MessageReceiver");
    for (const char* name : {"a.b.c", "a.b.d", "a.b", "a.x.y", "a", "ab.c"})
        EXPECT_TRUE(client.recvOnlineMessage(name, {}, bytes("1")));
    EXPECT_THAT(receivers["a.b.c"]->lines(), ElementsAre("online a.b.c=1"));
    EXPECT_THAT(receivers["a.b.*"]->lines(), ElementsAre("online a.b.d=1"));
    EXPECT_THAT(receivers["a.*"]->lines(), ElementsAre("online a.b=1", "online a.x.y=1"));
    EXPECT_THAT(receivers["*"]->lines(), ElementsAre("online a=1", "online ab.c=1"));

    device->removeMessageReceiver("*");
    EXPECT_FALSE(client.recvOnlineMessage("a", {}, {}));
}

TEST_F(Messages, ThatWereStoredArriveInOrderFromTheRememberedPosition) {
    std::vector<std::string> expected;
    for (int position = 0; position < 130; ++position) {
        cloud.storeMessage("ann", "news", {}, bytes(String(position)));
        if (position >= 10)
            expected.push_back("offline news=" + std::to_string(position));
        if (position == 109 || position == 129)
            expected.push_back("offline position " + std::to_string(position + 1));
    }
    const Device device(cloud);
    device->addMessageReceiver("news", device.heard);
    device->setOfflineMessagePos(10);
    signIn(device);
    ASSERT_TRUE(device.heard->gets("offline position 110"));
    pass(device, 3s);
    ASSERT_TRUE(device.heard->gets("offline position 130"));
    EXPECT_EQ(device.heard->lines("offline"), expected);
}

TEST_F(Messages, ThatWereStoredWaitForTheirReceiverAndAreReadOnce) {
    for (const char* name : {"news", "weather"})
        cloud.storeMessage("ann", name, {}, bytes("x"));
    const Device device(cloud);
    connect(device);
    device->addMessageReceiver("weather", device.heard);
    device->addMessageReceiver("news", device.heard);
    ASSERT_TRUE(device.heard->gets("offline position"));
    EXPECT_THAT(device.heard->lines("offline"),
                ElementsAre("offline weather=x", "offline news=x", "offline position 2"));

    const Device later(cloud);
    later->addMessageReceiver("*", later.heard);
    later->setOfflineMessagePos(2);
    const int reads = log->count("readOfflineMessages_begin");
    signIn(later);
    ASSERT_TRUE(later.reaches(Connected));
    pass(later, 10s);
    EXPECT_LE(log->count("readOfflineMessages_begin"), reads + 1);
    EXPECT_THAT(later.heard->lines("offline"), testing::IsEmpty());
}

TEST_F(Messages, AreReadFromTheStartWhereTheCloudNumbersThemAnew) {
    std::promise<Call> read;
    cloud.misbehave("readOfflineMessages",
                    CloudFault::answer([&read](const Call& call) { read.set_value(call); }).once());
    const auto connectFrom7 = [this](const Device& device) {
        device->addMessageReceiver("news", device.heard);
        device->setOfflineMessagePos(7);
        signIn(device);
    };
    const auto expectMessage = [](const Device& device) {
        ASSERT_TRUE(device.heard->gets("offline position"));
        EXPECT_THAT(device.heard->lines("offline"), ElementsAre("offline news=x", "offline position 1"));
    };
    const Device device(cloud);
    connectFrom7(device);
    const Call call = read.get_future().get();
    cloud.storeMessage("ann", "news", {}, bytes("x"));
    ASSERT_TRUE(log->gets("Agent call finished,cmd[moreOfflineMessages"));
    // The cloud has answered after it had stored the message, and the announcement has overtaken the answer.
    Account::ClientSessionServer::readOfflineMessages_end(call, true, {}, 0);
    expectMessage(device);

    const Device later(cloud);
    connectFrom7(later);
    expectMessage(later);
}

TEST_F(Messages, ThatAreStoredWaitForTheForeground) {
    const Device device(cloud);
    device->addMessageReceiver("news", device.heard);
    connect(device);
    device->setClientBackground(true);
    cloud.storeMessage("ann", "news", {}, bytes("x"));
    ASSERT_TRUE(log->gets("Agent call finished,cmd[moreOfflineMessages"));
    pass(device, 10s);
    EXPECT_EQ(log->count("readOfflineMessages_begin"), 1);
    device->setClientBackground(false);
    EXPECT_TRUE(device.heard->gets("offline news=x"));
}

TEST_F(Messages, ThatNobodyTakesOrCanReadDoNotHoldUpTheRest) {
    const auto encoded = [](const String& receiver) {
        const Handle<OputStream> out = OputStream::create();
        encode(*out, Account::OfflineMessage{receiver, {}, bytes("x")});
        return out->getStream();
    };
    const LongStreamMap batch{{0, encoded("unwanted")}, {1, bytes("rubbish")}, {2, encoded("news")}};
    cloud.misbehave("readOfflineMessages", CloudFault::answer([=](const Call& call) {
                        Account::ClientSessionServer::readOfflineMessages_end(call, true, batch, 2);
                    }));
    const Device device(cloud);
    device->addMessageReceiver("news", device.heard);
    signIn(device);
    ASSERT_TRUE(device.heard->gets("offline news"));
    device->close();
    EXPECT_THAT(device.heard->lines("offline"), ElementsAre("offline news=x"));
}

} // namespace
} // namespace Client::test
