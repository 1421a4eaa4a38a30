#include "tests/peers/api/Client.h"
#include "tests/support/Eventually.h"
#include "tests/support/NoThreads.h"

#include <gtest/gtest.h>

#include <future>

namespace peers {
namespace {

using namespace std::chrono_literals;

TEST(ApiServer, AFaultAnswersInPlaceOfTheEndpointAndChangesNothing) {
    ApiServer server;
    const Client guest(server, sample::Guest);
    const std::pair<Fault, int> cases[] = {{Fault::refuse("维护中", 503), 503},
                                           {Fault::expiredLogin(), Expired},
                                           {Fault::payload({}), Success},
                                           {Fault::rubbish(), 0},
                                           {Fault::cut(), 0}};
    for (const auto& [fault, status] : cases) {
        server.misbehave("api/user/perfect", fault.once());
        EXPECT_EQ(guest.post("user/perfect", {{"nick_name", "改名"}}).status, status);
        EXPECT_EQ(guest.post("user/perfect")["nick_name"].toString(), sample::Guest.nickName);
    }
}

TEST(ApiServer, AFaultForOnePathGoesBeforeOneForAll) {
    ApiServer server;
    const Client visitor(server);
    server.misbehave("api/topic/index", Fault::refuse("一个"));
    server.misbehave(Fault::refuse("全部"));
    EXPECT_EQ(visitor.get("topic/index").tips, "一个");
    EXPECT_EQ(visitor.get("focus/index").tips, "全部");
    server.behave();
    EXPECT_EQ(visitor.get("topic/index").status, Success);
}

TEST(ApiServer, HeldAnswersWaitForTheirReleaseAndKeepNobodyOut) {
    ApiServer server;
    const Client visitor(server);
    server.misbehave("api/focus/index", Fault::hold());
    server.misbehave("api/site/one_level", Fault::delay(1h));
    std::vector<std::future<Client::Answer>> waiting;
    for (int i = 0; i < 20; ++i)
        waiting.push_back(std::async([&, i] { return visitor.get(i % 2 ? "focus/index" : "site/one_level"); }));
    EXPECT_TRUE(support::eventually([&] { return server.requests().size() == waiting.size(); }));

    EXPECT_EQ(visitor.get("topic/hotsearch").status, Success);
    for (const auto& answer : waiting)
        EXPECT_EQ(answer.wait_for(0s), std::future_status::timeout);
    server.release();
    for (auto& answer : waiting)
        EXPECT_FALSE(answer.get().list().empty());
}

TEST(ApiServer, AnswersWithoutAThreadOfTheRequestsOwn) {
    const ApiServer server;
    const support::NoThreads exhausted;
    EXPECT_EQ(Client(server).get("topic/index").status, Success);
}

TEST(ApiServer, KeepsItsPortToItselfAndStopsWithAnAnswerHeld) {
    std::optional<ApiServer> server(std::in_place);
    const int port = server->baseUrl().port();
    EXPECT_THROW(ApiServer({.port = port}), std::runtime_error);

    const Client visitor(*server);
    server->misbehave(Fault::hold());
    auto held = std::async([&] { return visitor.get("focus/index"); });
    EXPECT_TRUE(support::eventually([&] { return !server->requests().empty(); }));
    server.reset();
    EXPECT_EQ(held.get().status, 0);
}

TEST(ApiServer, RecordsQueryFormAndFiles) {
    ApiServer server;
    const Client guest(server, sample::Guest);
    const QString longText = QString("a+b &=好").repeated(2000);
    const std::string picture("\xFF\xD8\xFF\0\r\n", 6);
    guest.post("feedback/create", {{"content", longText}});
    guest.upload("attachment/upload", {{"type", "1", "", ""}, {"upfile", picture, "a.jpg", "image/jpeg"}});

    const auto requests = server.requests();
    ASSERT_EQ(requests.size(), 2);
    EXPECT_EQ(requests[0].method + ' ' + requests[0].path, "POST api/feedback/create");
    EXPECT_EQ(requests[0].query.keys(), (QStringList{"auth_token", "user_id"}));
    EXPECT_EQ(requests[0].form, (Client::Fields{{"content", longText}}));
    EXPECT_EQ(requests[1].form, (Client::Fields{{"type", "1"}}));
    ASSERT_EQ(requests[1].files.size(), 1);
    EXPECT_EQ(requests[1].files[0].field + ' ' + requests[1].files[0].fileName, "upfile a.jpg");
    EXPECT_EQ(guest.fetch(guest.get("user/my")["upfile"].toString())->body, picture);
}

} // namespace
} // namespace peers
