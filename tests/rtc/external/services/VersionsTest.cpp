#include "rtc/external/src/VYX/VYX.h"
#include "tests/rtc/external/services/Sample.h"
#include "tests/rtc/external/services/Wire.h"

#include <future>

using namespace Common;
using namespace std::string_literals;

namespace {

constexpr int OtherVersion = resultCode(OutcomeOtherVersion);
const std::string Version0 = "\0\1\0\0"s, Version1 = "\0\1\0\1"s;

} // namespace

TEST_F(Wire, JoinHasNoRoomInformationInVersion0) {
    const VYX::VYXIAgent room = agentAnswered({{OtherVersion, Version0}, {0, '\1' + bytesOf("ss")}});
    String endpoint, ticket;
    StrStrMap info{{"kept", "yes"}};
    std::promise<bool> joined;
    const auto onJoined = [&](int result, const Handle<IputStream>& reply) {
        joined.set_value(VYX::VYXIAgent::join_end(result, reply, endpoint, ticket, info));
    };
    room.join_begin(makeAsync(onJoined), "s1", {{"s2", "s3"}});
    EXPECT_TRUE(joined.get_future().get());
    EXPECT_EQ(requests(),
              (Requests{{"join.VYXI.VYX", Version1 + bytesOf("sm")}, {"join.VYXI.VYX", Version0 + bytesOf("sm")}}));
    EXPECT_EQ(encoded(endpoint, ticket), bytesOf("ss"));
    EXPECT_EQ(info, (StrStrMap{{"kept", "yes"}}));

    struct Room final : VYX::VYXIServer {
        bool join(const Handle<ServerCall>&, const String&, const StrStrMap&, String& endpoint, String& ticket,
                  StrStrMap& info) override {
            Sample()(endpoint, ticket, info);
            return true;
        }
    };
    EXPECT_EQ(ask(makeHandle<Room>(), "join.VYXI.VYX", Version0 + bytesOf("sm")), (Reply{0, '\1' + bytesOf("ss")}));
    EXPECT_EQ(ask(makeHandle<Room>(), "join.VYXI.VYX", "\0\1\0\2"s), (Reply{OtherVersion, Version1}));
}

TEST_F(Wire, PrefixesFollowAnEmptyStringInVersion0) {
    const std::string command = "getPropsPrefixs.Group.Group", old = Version0 + "\0\0\0\0"s + bytesOf("v");
    const Reply done{0, '\1' + bytesOf("m")};
    const Group::GroupAgent group = agentAnswered({{OtherVersion, Version0}, done});
    StrStrMap props;
    EXPECT_TRUE(group.getPropsPrefixs({"s1"}, props));
    EXPECT_EQ(requests(), (Requests{{command, Version1 + bytesOf("v")}, {command, old}}));
    EXPECT_EQ(encoded(props), bytesOf("m"));

    struct Props final : Group::GroupServer {
        bool getPropsPrefixs(const Handle<ServerCall>&, const StrSet& prefixes, StrStrMap& props) override {
            Sample()(props);
            return prefixes == StrSet{"s1"};
        }
    };
    EXPECT_EQ(ask(makeHandle<Props>(), command, old), done);
}

TEST_F(Wire, AVersionedRecordIsLeftOutOnlyWhenTheServerRefusesIt) {
    const std::pair<std::string, bool> cases[] = {
        {Version0, true},
        {"\0\2\0\0\0\3"s, true},
        {"\0\2\0\0\x80\0"s, false},
    };
    for (const auto& [served, written] : cases) {
        SCOPED_TRACE(testing::PrintToString(served));
        const Endpoint::EndpointAgent endpoint = agentAnswered({{OtherVersion, served}, {0, "\1"}});
        EXPECT_TRUE(endpoint.release({.p2pBytes = 1, .serverBytes = 2}));
        EXPECT_EQ(requests().at(1).second, Version0 + bytesOf(written ? "0ll" : ""));

        const rtc::Message::MessageAgent messages = agentAnswered({{OtherVersion, served}, {0, '\1' + bytesOf("sl")}});
        String receiver, box;
        rtc::Message::MsgContent content;
        long long id = 0;
        Sample()(receiver, content);
        EXPECT_TRUE(messages.send(receiver, content, box, id));
        EXPECT_EQ(requests().at(1).second, Version0 + bytesOf(written ? "s0ss[sx]lm" : "s"));
    }
}

TEST_F(Wire, RecvKeepsTheMessagesBeforeOneOfAnUnknownVersion) {
    const std::string batch = "\0\0\0\2"s + bytesOf("llls0ss[sx]lm") + bytesOf("llls") + "\0\1"s;
    const rtc::Message::MessageAgent messages = agentAnswered({{OtherVersion, "\0\2\0\5\0\5"s}, {0, '\1' + batch}});
    rtc::Message::MsgBatch received;
    EXPECT_FALSE(messages.recv("s1", 2, 3, received));
    EXPECT_EQ(getLastReason(), "invalid stream");
    EXPECT_EQ(encoded(received.msgs), bytesOf("[llls0ss[sx]lm]"));
    EXPECT_EQ(requests().at(1).second, "\0\2\0\0\0\0"s + bytesOf("sli"));
}

TEST(Records, HaveTheirDefaultsAndTheStoredMessageItsLayout) {
    EXPECT_EQ(encoded(Group::Relation()), "\0\0\0\x0a"s + std::string(8, '\0'));
    EXPECT_EQ(encoded(rtc::Message::MsgContent()),
              std::string(14, '\0') + std::string(8, '\xff') + std::string(4, '\0'));

    Account::OfflineMessage message;
    Sample()(message);
    EXPECT_EQ(encoded(message), bytesOf("smx"));
}
