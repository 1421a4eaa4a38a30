#include "peers/cloud/Cloud.h"

#include "Common/Connection.h"
#include "Common/Util.h"
#include "rtc/external/src/AccessRouter/AccessRouter.h"
#include "rtc/external/src/Account/Account.h"
#include "rtc/external/src/Message/Message.h"
#include "rtc/external/src/User/User.h"
#include "tests/rtc/Common/support/TestApplication.h"
#include "tests/support/Eventually.h"

#include <gtest/gtest.h>

using namespace Common;
using peers::Cloud, peers::CloudFault;

namespace {

/// Speaks to the cloud call by call, as no well-behaved client would.
class CloudTest : public testing::Test {
protected:
    void SetUp() override {
        String domain;
        StrVec routers;
        const AccessRouter::AccessEntryAgent entry = application->createAgent(cloud.accessEntry(), false);
        ASSERT_TRUE(entry.getConfigs(Cloud::AppKey, domain, configs, routers));
        router = application->createAgent(routers.at(0), false);
    }

    String proofOf(const String& password) const {
        String challenge;
        EXPECT_TRUE(router.allocRandom(challenge));
        return md5Hex(challenge + password);
    }

    /// The token, or none.
    String logIn(const String& name, const String& proof) {
        const StrStrMap properties{
            {"__domain", configs["DomainId"]}, {"__app", configs["AppId"]}, {"Public.Mood", "fine"}, {"Private", "x"}};
        String userId, token, sessionRouter;
        long long position = 0;
        router.login1(idOf(name), "phone", proof, properties, userId, token, sessionRouter, position);
        return token;
    }

    Handle<ObjectAgent> agent(const String& id, const String& token) const {
        const Handle<ObjectAgent> made = application->createAgent(id, false);
        made->setRouter(router.objectAgent());
        made->setParams(CallParams::create({{"token", token}}));
        return made;
    }

    static String idOf(const String& name) { return "[username:" + name + "@" + Cloud::Domain + "]"; }

    Cloud cloud;
    const String annsId = cloud.createAccount("ann", "ann's");
    const String bobsId = cloud.createAccount("bob", "bob's");
    const support::TestApplication application{"Device"};
    StrStrMap configs;
    AccessRouter::AccessRouterAgent router;
};

#define EXPECT_REFUSED(call, reason)                                                                                   \
    EXPECT_FALSE(call);                                                                                                \
    EXPECT_EQ(getLastReason(), reason)

TEST_F(CloudTest, TakesAProofOnceAndOnlyForItsOwnChallenge) {
    const String proof = proofOf("ann's");
    EXPECT_REFUSED(!logIn("bob", proof).empty(), "pwd-error");
    EXPECT_NE(logIn("ann", proof), "");
    EXPECT_REFUSED(!logIn("ann", proof).empty(), "pwd-error");
    EXPECT_REFUSED(!logIn("ann", md5Hex("ann's")).empty(), "pwd-error");
}

TEST_F(CloudTest, ServesOnlyTheHolderOfATokenAndOnlyTheirSession) {
    const String replaced = logIn("ann", proofOf("ann's"));
    const String token = logIn("ann", proofOf("ann's"));
    logIn("bob", proofOf("bob's"));
    const auto publish = [&](const String& userId, const String& with) {
        return Account::ClientSessionAgent(agent("#Session/" + userId + "/phone", with)).setProps({});
    };
    EXPECT_TRUE(publish(annsId, token));
    EXPECT_REFUSED(publish(bobsId, token), "session-error");
    EXPECT_REFUSED(publish(annsId, replaced), "token-error");
    EXPECT_REFUSED(publish(annsId, ""), "token-error");

    EXPECT_REFUSED(router.logout(), "token-error");
    EXPECT_TRUE(router.logout(CallParams::create({{"token", token}})));
    long long position = 0;
    EXPECT_REFUSED(router.login2(token, position), "token-error");
}

TEST_F(CloudTest, TellsAnAddedObjectWhoCallsWhateverTheCallerClaims) {
    struct Mirror : rtc::User::UserServer {
        bool getUserPropsPrefix(const Handle<ServerCall>& call, const String&, StrStrMap& seen) override {
            const peers::Caller caller = peers::callerOf(call);
            seen = {{caller.userId, caller.accountId + caller.sessionId}};
            return true;
        }
    };
    cloud.addObject("#Mirror", makeHandle<Mirror>());
    const rtc::User::UserAgent mirror = agent("#Mirror/any", logIn("ann", proofOf("ann's")));
    StrStrMap seen;
    EXPECT_TRUE(mirror.getUserPropsPrefix("", seen, CallParams::create({{"user", bobsId}})));
    EXPECT_EQ(seen, (StrStrMap{{annsId, idOf("ann") + "phone"}}));
    EXPECT_REFUSED(rtc::User::UserAgent(agent("#Mirror", "guess")).getUserPropsPrefix("", seen), "token-error");
}

TEST_F(CloudTest, CreatesAndFindsUsers) {
    const rtc::User::UserEntryAgent entry = application->createAgent(configs["UserEntry"], false);
    int registration = -1;
    EXPECT_REFUSED(entry.getRegisterInfo({"username", "eve"}, registration), "domain-error");
    entry->setParams(CallParams::create({{"domainname", Cloud::Domain}}));
    EXPECT_TRUE(entry.getRegisterInfo({"username", "eve"}, registration) && registration == 0);
    EXPECT_TRUE(entry.getRegisterInfo({"username", "ann"}, registration) && registration == 1);

    String privateId, name;
    EXPECT_REFUSED(entry.createUser({{"username", "ann"}}, "mine", true, {}, privateId, name),
                   "normal-error:username_exist");
    ASSERT_TRUE(entry.createUser({}, "mine", false, {}, privateId, name));
    EXPECT_NE(logIn(name, proofOf("mine")), "");

    StrStrMap found;
    EXPECT_TRUE(entry.findContacts({}, "username", {"bob", "eve"}, found));
    EXPECT_EQ(found, (StrStrMap{{"bob", bobsId}}));
}

TEST_F(CloudTest, KeepsAUsersPropertiesAndShowsOthersWhatIsPublic) {
    const String token = logIn("ann", proofOf("ann's"));
    const rtc::User::UserAgent user = agent("#User", token);
    StrStrMap properties;
    EXPECT_TRUE(user.setUserProps({{"Public.LoginInfo", "{}"}, {"Other", "1"}}));
    EXPECT_TRUE(user.getUserProps({"Other", "Missing"}, properties));
    EXPECT_EQ(properties, (StrStrMap{{"Other", "1"}}));
    EXPECT_REFUSED(user.resetPwd("guess", "new"), "pwd-error");
    EXPECT_TRUE(user.resetPwd("ann's", "new"));

    const Account::AccountEntryAgent accounts = agent("#AccountEntry", logIn("ann", proofOf("new")));
    StrIntMap statuses;
    EXPECT_TRUE(accounts.getAccountStatus(idOf("bob"), statuses) && statuses.empty());
    EXPECT_TRUE(accounts.getAccountStatus(idOf("ann"), statuses));
    EXPECT_EQ(statuses, (StrIntMap{{"phone", 0}}));
    EXPECT_TRUE(accounts.getSessionPubProps(idOf("ann"), "phone", properties));
    EXPECT_EQ(properties, (StrStrMap{{"Public.Mood", "fine"}}));
}

TEST_F(CloudTest, PutsAMessageInItsReceiversBoxAndPushesIt) {
    const rtc::Message::MessageAgent ann = agent("#Message", logIn("ann", proofOf("ann's")));
    const String bobsToken = logIn("bob", proofOf("bob's"));
    const rtc::Message::MessageAgent bob = agent("#Message", bobsToken);
    String box;
    long long id = -1, stamp = 0;
    for (const char* text : {"one", "two", "three"})
        ASSERT_TRUE(ann.send(idOf("bob"), {"Text", text, {}, -1, {}}, box, id));

    rtc::Message::BoxStateMap boxes;
    EXPECT_TRUE(bob.setRead(box, 0) && bob.getUpdateBoxs(0, boxes, stamp));
    EXPECT_EQ(std::pair(boxes[box].readMsgId, boxes[box].lastMsgId), std::pair(0LL, 2LL));
    rtc::Message::MsgBatch batch;
    ASSERT_TRUE(bob.recv(box, 1, 1, batch) && batch.msgs.size() == 1);
    EXPECT_EQ(batch.msgs[1].content.body, "two");
    EXPECT_EQ(batch.msgs[1].content.params["account"], idOf("ann"));
    EXPECT_REFUSED(ann.recv(box, 0, 10, batch), "box-error");

    const Account::ClientSessionAgent session = agent("#Session/" + bobsId + "/phone", bobsToken);
    Account::RequestMap pushed;
    EXPECT_TRUE(support::eventually([&] { return session.recvRequests(0, 10, pushed, stamp) && pushed.size() == 3; }));
    EXPECT_EQ(pushed[1].command, "recvOnlineMessage.MessageReceiver.Client");
}

TEST_F(CloudTest, DropsAConnectionInsteadOfAnswering) {
    String challenge;
    ASSERT_TRUE(router.allocRandom(challenge));
    const Handle<Connection> connection = router->getConnection();
    cloud.misbehave("allocRandom", CloudFault::drop().once());
    router.allocRandom_begin(nullptr);
    EXPECT_TRUE(support::eventually([&] { return connection->isReleased(); }));
    EXPECT_TRUE(router.allocRandom(challenge));
}

} // namespace
