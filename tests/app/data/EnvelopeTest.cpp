#include "app/data/Opinion.h"
#include "app/data/api/XKNetworkManager.h"
#include "tests/app/data/DataTest.h"

namespace mirovo {
namespace {

struct Envelope : DataTest {
    Outcome<QJsonObject> answeredWith(const char* body) {
        service.misbehave(Fault::answer({.body = body}));
        return await(std::make_shared<User>()->myIncome());
    }
};

TEST_F(Envelope, SuccessDeliversThePayloadEvenWhenThereIsNone) {
    EXPECT_THAT(answeredWith(R"({"RESPONSE_STATUS":"100","RESPONSE_INFO":{"a":1}})").values,
                ElementsAre(json(R"({"a":1})")));
    EXPECT_EQ(answeredWith(R"({"RESPONSE_STATUS":100})").values.size(), 1u);
}

TEST_F(Envelope, ExpiredLoginRaisesTheEventAndCompletesWithoutAValue) {
    const Recorder expiries(center.tokenInvalidSignal);
    service.actAs(Guest);
    for (const char* body : {R"({"RESPONSE_STATUS":108})", R"({"RESPONSE_STATUS":"108","Tips":"x"})"}) {
        const auto outcome = answeredWith(body);
        EXPECT_TRUE(outcome.completed && outcome.values.empty());
    }
    EXPECT_EQ(expiries.values.size(), 2u);

    // The answer to a request of the last login says nothing about this one.
    service.behave();
    service.actAs(Guest);
    service.misbehave("api/user/income", Fault::expiredLogin());
    const Recorder late(center.loginUser()->myIncome());
    service.actAs(Host);
    EXPECT_TRUE(runUntil([&] { return late.completed; }));
    EXPECT_EQ(expiries.values.size(), 2u);
}

TEST_F(Envelope, OnlyALoginThatWasSentCanHaveExpired) {
    const Recorder expiries(center.tokenInvalidSignal);
    const Signal<Unit> withoutLogin[] = {User::userDetailWithToUserId(Host.id).toUnit(),
                                         (service.actAs(Guest), Topic::recommendTopicsWithPageNum(1).toUnit())};
    service.misbehave(Fault::expiredLogin());
    for (const auto& call : withoutLogin)
        EXPECT_TRUE(errorOf(call).wantsLogin());
    EXPECT_THAT(expiries.values, IsEmpty());
}

TEST_F(Envelope, AnAnswerIsForTheLoginThatAskedAndForNoLaterOne) {
    const std::function<void()> signIn = [this] { service.actAs(Guest); };
    const std::function<void()> logOut = [this] { center.setLoginUser(nullptr); };
    const std::tuple<const char*, std::function<void()>, std::function<void()>, bool> cases[] = {
        {"the same person signs in again", signIn, signIn, false},
        {"the user logs out", signIn, logOut, true},
        {"a visitor signs in", logOut, signIn, true},
    };
    for (const Fault& fault : {Fault::payload({}), Fault::refuse("no"), Fault::cut()}) {
        service.misbehave("api/connect/check", fault);
        for (const auto& [event, before, after, isHeard] : cases) {
            before();
            const Recorder answer(User::checkBindState());
            after();
            ASSERT_TRUE(runUntil([&] { return answer.hasEnded(); }));
            EXPECT_EQ(answer.error || !answer.values.empty(), isHeard) << event;
        }
    }
}

TEST_F(Envelope, AnythingElseFailsWithATextForTheUser) {
    const std::tuple<const char*, const char*, int> cases[] = {
        {R"({"RESPONSE_STATUS":101,"Tips":"余额不足"})", "余额不足", 101},
        {R"({"Tips":"无状态"})", "无状态", 0},
        {R"({"RESPONSE_STATUS":[100],"Tips":null})", "服务器出错", 0},
        {"", "服务器出错", 500},
        {"[100]", "服务器出错", 500},
        {"<html>", "请求任务超时", int(ResponseError::BadJson)},
    };
    for (const auto& [body, text, code] : cases) {
        const Error error = answeredWith(body).error.value();
        EXPECT_EQ(error.displayText(), text) << body;
        EXPECT_EQ(error.code, code) << body;
    }
}

TEST_F(Envelope, MissingArgumentFailsAtOnceWithoutARequest) {
    const Signal<Unit> calls[] = {
        User::loginWithUsername({}, "x", {}).toUnit(),
        User::requestCaptchaWithPhone("1", CaptchaType(4)).toUnit(),
        User::loginWithTheThirdWithType(SocialType::Weibo, {}, {}).toUnit(),
        User::applyCash({}, 1, "p", "n", {}).toUnit(),
        std::make_shared<User>()->bindThirdWithUsername("1", "p", {}, SocialType::WeChat, "o").toUnit(),
        std::make_shared<Topic>()->topicInfo().toUnit(),
        Topic::bookTopicWithId("1", "2", "t", 1, "d", 30, {}).toUnit(),
        Schedule::shareScheduleWithTopicId("1", 0, 5, 30, 1).toUnit(),
        Schedule::shareScheduleWithTopicId("1", 3, 0, 30, 1).toUnit(),
        Opinion::shareOpinionWithOrderNO("1", 5, {}).toUnit(),
    };
    for (const auto& call : calls)
        EXPECT_EQ(Recorder(call).error, (Error{"无效的参数", 403})) << "call " << &call - calls;
    EXPECT_EQ(requestsInFlight(), 0);

    await(Tag::addTagWithName(""));
    EXPECT_TRUE(service.requests().at(0).form.contains("name"));
}

} // namespace
} // namespace mirovo
