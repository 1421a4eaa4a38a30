#include "rtc/src/zos/Http.h"

#include "tests/rtc/util/LoopbackServer.h"
#include "tests/rtc/zos/support/ZosRuntime.h"
#include "tests/support/Eventually.h"
#include "tests/support/NoThreads.h"

#include <gmock/gmock.h>
#include <latch>

namespace {

TEST(Http, TheStatusArrivesOnTheTaskAlsoWhenThereIsNoAnswer) {
    support::ZosRuntime runtime;
    httplib::Server server;
    server.Get("/", [](const auto&, httplib::Response& response) { response.status = 202; });
    const support::LoopbackServer serving(server);
    std::vector<int> statuses;
    const auto note = [&](int status) { statuses.push_back(runtime.loop().isCurrent() ? status : -1); };

    const auto answered = Zos_HttpConn({.url = serving.url()}, ZOS_TASK_MAIN, note);
    const auto refused = Zos_HttpConn({.url = "http://127.0.0.1:0/"}, ZOS_TASK_MAIN, note);
    ASSERT_TRUE(runtime.runUntil([&] { return statuses.size() == 2; }));
    EXPECT_THAT(statuses, testing::UnorderedElementsAre(202, rtc::HttpRequest::NoAnswer));
}

TEST(Http, WithoutAThreadThereIsNoAnswer) {
    support::ZosRuntime runtime;
    std::vector<int> statuses;
    const auto note = [&](int status) { statuses.push_back(status); };
    std::optional<ZOS_HTTP> kept, dropped;
    {
        const support::NoThreads exhausted;
        kept = Zos_HttpConn({.url = "http://127.0.0.1/"}, ZOS_TASK_MAIN, note);
        dropped = Zos_HttpConn({.url = "http://127.0.0.1/"}, ZOS_TASK_MAIN, note);
    }
    EXPECT_TRUE(statuses.empty());
    dropped.reset();
    runtime.loop().runDue();
    EXPECT_THAT(statuses, testing::ElementsAre(rtc::HttpRequest::NoAnswer));
}

TEST(Http, LettingGoBreaksTheRequestOff) {
    support::ZosRuntime runtime;
    std::latch asked(1), closed(1);
    httplib::Server server;
    server.Get("/", [&](const auto&, auto&) {
        asked.count_down();
        closed.wait();
    });
    const support::LoopbackServer serving(server);

    auto connection = Zos_HttpConn({.url = serving.url()}, ZOS_TASK_MAIN, [](int) { FAIL() << "status delivered"; });
    asked.wait();
    connection = {};
    closed.count_down();
    runtime.loop().runDue();
}

TEST(Http, TheStatusProcedureMayBeTheLastHolderOfItsRequest) {
    const support::ZosRuntime runtime;
    std::latch dropped(1);
    httplib::Server server;
    server.Get("/", [&](const auto&, auto&) { dropped.wait(); });
    const support::LoopbackServer serving(server);

    std::atomic<bool> released = false;
    std::shared_ptr<ZOS_HTTP> upload(new ZOS_HTTP, [&](ZOS_HTTP* connection) {
        delete connection;
        released = true;
    });
    *upload = Zos_HttpConn({.url = serving.url()}, ZOS_TASK_NONE, [upload](int) {});
    upload.reset();
    dropped.count_down();
    EXPECT_TRUE(support::eventually([&] { return released.load(); }));
}

} // namespace
