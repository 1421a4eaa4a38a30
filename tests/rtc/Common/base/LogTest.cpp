#include "Common/Log.h"

#include "Common/Exception.h"
#include "rtc/src/clock/Clock.h"
#include "tests/rtc/Common/base/InParallel.h"
#include "tests/support/TempDir.h"

#include <climits>
#include <gmock/gmock.h>

namespace Common {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

struct Server : LogUploader {
    void send(const String& sentPrefix, const LogMessageMap& sentBatch, Completion completion) override {
        onSend();
        prefix = sentPrefix;
        batch = sentBatch;
        done = std::move(completion);
    }
    void answer(bool delivered) { std::exchange(done, {})(delivered); }

    std::function<void()> onSend = [] {};
    String prefix;
    LogMessageMap batch;
    Completion done;
};

class Log : public testing::Test {
protected:
    Log() { setLogLevel(LogInfo); }
    ~Log() override {
        if (server->done)
            server->answer(false);
        setLogCallback({});
        resetLog();
    }

    // The texts of the upload that starts after `span`, if any does.
    std::vector<String> sentAfter(std::chrono::milliseconds span) {
        server->batch.clear();
        clock.advance(span);
        logSchd();
        std::vector<String> texts;
        for (const auto& [key, message] : server->batch)
            texts.push_back(message.text);
        return texts;
    }

    static void logNumbers(int count) {
        for (int i = 0; i < count; ++i)
            log(LogError, "test", String(i));
    }

    rtc::DrivenClock clock;
    const Handle<Server> server = makeHandle<Server>();
};

TEST_F(Log, TheCallbackGetsWhatIsNotAboveTheLevel) {
    std::vector<LogMessage> seen;
    setLogCallback([&](int level, const char* module, const String& text) { seen.push_back({level, module, text}); });
    log(LogWarning, "net", "dropped");
    logFormat(LogInfo, "net", "port %d", 80);
    assertPrint("a > b", "file.cpp", 3);
    resetLog();
    assertPrint("off");
    EXPECT_THAT(seen, ElementsAre(LogMessage{1, "net", "port 80"}, LogMessage{0, "assert", "a > b,file.cpp,3"}));
}

TEST_F(Log, ACommandKeepsItsFirstLevel) {
    setLogLevel("ping", 1);
    setLogLevel("ping", 4);
    EXPECT_EQ(getLogLevel("ping"), 1);
    EXPECT_EQ(getLogLevel("pong"), INT_MAX);
}

TEST_F(Log, PrintsToItsFileAndKeepsThatWhenTheNextCannotBeOpened) {
    const support::TempDir dir;
    support::writeFile(dir / "log", "before\n");
    const auto printTwo = [&] {
        setenv("TZ", "UTC", 1);
        tzset();
        clock.setWallTime(1583298367089ms);
        setLogLevel(7);
        setLogPrefix("app");
        setLogPrint(true, dir / "log");
        log(7, "net", "one");
        setLogPrint(true, dir / "missing/log");
        log(LogWarning, "net", "two");
        setLogPrint(false, "");
        log(LogError, "net", "three");
        std::_Exit(0);
    };
    EXPECT_EXIT(printTwo(), testing::ExitedWithCode(0), "");
    EXPECT_EQ(support::readFile(dir / "log"), "before\n[app] [---] [2020/03/04 05:06:07:089] net:\none\n"
                                              "[app] [WRN] [2020/03/04 05:06:07:089] net:\ntwo\n");
}

TEST_F(Log, KeysGrowEvenWhenTheDateGoesBack) {
    setLogAgent(server);
    setLogPrefix("app");
    const auto later = std::chrono::floor<std::chrono::milliseconds>(rtc::wallTime()) + 24h;
    clock.setWallTime(later);
    logNumbers(1);
    clock.setWallTime(later - 1h);
    logNumbers(2);
    EXPECT_THAT(sentAfter(3s), ElementsAre("0", "0", "1"));
    EXPECT_GE(server->batch.begin()->first, later.count() * 1000);
    EXPECT_EQ(server->prefix, "app");
}

TEST_F(Log, UploadsOneBatchAtATimeUntilItIsDelivered) {
    setLogAgent(server);
    EXPECT_THAT(sentAfter(3s), IsEmpty());
    log(LogError, "test", "a");
    EXPECT_THAT(sentAfter(2999ms), IsEmpty());
    ASSERT_THAT(sentAfter(1ms), ElementsAre("a"));
    log(LogError, "test", "b");
    EXPECT_THAT(sentAfter(10s), IsEmpty());
    server->answer(false);
    ASSERT_THAT(sentAfter(0s), ElementsAre("a"));
    server->answer(true);
    EXPECT_THAT(sentAfter(3s), ElementsAre("b"));
}

TEST_F(Log, WithoutAServerOnlyTheNewestEntriesWait) {
    logNumbers(2 * 257);
    setLogAgent(server);
    const std::vector<String> sent = sentAfter(3s);
    ASSERT_EQ(sent.size(), 258U);
    EXPECT_EQ(server->batch.begin()->second, (LogMessage{1, "log", "lost many logs here..."}));
    EXPECT_EQ(sent[1], "257");
}

TEST_F(Log, ABatchThatOverflowsDuringAnUploadIsNotTakenForDelivered) {
    setLogAgent(server);
    logNumbers(1);
    sentAfter(3s);
    logNumbers(4097);
    server->answer(true);
    EXPECT_EQ(sentAfter(3s).size(), 4098U);
}

TEST_F(Log, TheUploaderMayWaitForThreadsThatLogAndMayThrow) {
    setLogAgent(server);
    log(LogError, "test", "a");
    server->onSend = [] {
        inParallel(100, [](int, int) { log(LogError, "test", "meanwhile"); });
        throw Exception("no way");
    };
    sentAfter(3s);
    server->onSend = [] {};
    ASSERT_THAT(sentAfter(3s), ElementsAre("a"));
    server->answer(true);
    EXPECT_EQ(sentAfter(3s).size(), 400U);
}

} // namespace
} // namespace Common
