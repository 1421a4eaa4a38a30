#include "app/base/MainQueue.h"
#include "app/base/Mapper.h"
#include "app/data/Activity.h"
#include "app/data/Focus.h"
#include "app/data/Message.h"
#include "app/data/Opinion.h"
#include "app/data/Order.h"
#include "app/data/SearchDynamic.h"
#include "app/data/ServiceClock.h"
#include "app/data/Trade.h"
#include "tests/app/data/DataTest.h"

namespace mirovo {
namespace {

using Models = DataTest;

TEST_F(Models, TopicsTimeIsASlotOrAStartOrNothing) {
    const auto withSlot = *mapModel<Topic>(json(R"({"time":{"length":30}})"));
    EXPECT_EQ(withSlot->schedule()->duration(), 30);
    EXPECT_FALSE(withSlot->actionTime().isValid());

    const auto withStart = *mapModel<Topic>(json(R"({"time":"86400.9"})"));
    EXPECT_TRUE(mergeModel(withStart, json(R"({"time":"5"})")));
    EXPECT_EQ(withStart->actionTime().toMSecsSinceEpoch(), 86400000);
    EXPECT_FALSE(withStart->schedule());

    for (const char* text : {"{}", R"({"time":"soon"})", R"({"time":[]})"})
        EXPECT_FALSE((*mapModel<Topic>(json(text)))->actionTime().isValid()) << text;
}

TEST_F(Models, MeetingListsAreJoinedAndHideTheRedDotsEvenWhenTheyFail) {
    const Recorder hidden(center.readRedDotSignal);
    answerNextWith(R"({"booklist":[{"id":2}],"list":[{"id":1}]})");
    const auto rows = valueOf(Topic::mySeeListWithPageNum(1));
    EXPECT_EQ(rows.at(0)->orderId() + rows.at(1)->orderId(), "12");

    answerNextWith(R"({"seller_list":[{"id":{}}],"list":[]})");
    const Error error = errorOf(Topic::mySeeListWithPageNum(1));
    EXPECT_EQ(error.domain, Error::mapperDomain);
    EXPECT_EQ(error.displayText(), "服务器出错");
    EXPECT_FALSE(error.isRefusal());
    EXPECT_THAT(hidden.values, ElementsAre(true, true));
}

TEST_F(Models, WhichMissingPartsFailACall) {
    const char* page = R"({"page":{"currentPage":0,"pageCount":2,"itemCount":11}})";
    const std::tuple<Signal<Unit>, const char*, bool> cases[] = {
        {Message::messageListWithPageNum(1).toUnit(), page, true},
        {Message::messageListWithPageNum(1).toUnit(), R"({"list":[]})", false},
        {SearchDynamic::searchWithKeyword("", 1).toUnit(), page, true},
        {SearchDynamic::searchWithKeyword("", 1).toUnit(), R"({"page":{"currentPage":0,"pageCount":2}})", false},
        {Trade::tradeSpecies(1, 1).toUnit(), R"({"head":3})", true},
        {Trade::tradeSpecies(1, 1).toUnit(), R"({"list":3})", false},
        {Affix::uploadImages({photo()}).toUnit(), R"({"error":["x"]})", true},
        {Focus::focus().toUnit(), R"({"list":[{"id":1,"title":"","upfile":"","link":""}]})", false},
        {Order::addOrderWithId("1").toUnit(), R"({"order":{"total":1}})", false},
        {Order::getOrderStateWithId("1").toUnit(), R"({"order":{"total":1}})", true},
    };
    for (const auto& [call, payload, succeeds] : cases) {
        answerNextWith(payload);
        const auto outcome = await(call);
        EXPECT_EQ(outcome.values.size(), succeeds) << payload;
        EXPECT_EQ(outcome.error.value_or(Error()).domain, succeeds ? QString() : Error::mapperDomain) << payload;
    }
    EXPECT_THAT(await(Affix::uploadImages({})).values, IsEmpty());
}

TEST_F(Models, WhatTheServiceHasSavedWasSavedWhateverItSendsBack) {
    const auto school = std::make_shared<Education>();
    school->educationId = "7";
    const Signal<Unit> calls[] = {
        Opinion::shareOpinionWithOrderNO("1", 5, "x").toUnit(),
        Schedule::shareScheduleWithTopicId("1", 2, 5, 30, 1).toUnit(),
        Topic::shareTopicWithTitle("x", "y", {}, TopicStatus::Published).toUnit(),
        Education::addEducationWithCollege("a", "b", "c", "d").toUnit(),
        Job::addJobWithCompany("a", "b", "c").toUnit(),
        Tag::addTagWithName("x").toUnit(),
        Affix::uploadImage(photo(), UploadType::Avatar).toUnit(),
        school->editEducationWithCollege("a", "b", "c", "d").toUnit(),
        service.actAs(Guest)->updateInfoWithNickName("x", {}, 1, {}, {}, {}).toUnit(),
    };
    for (const char* body : {R"({"RESPONSE_STATUS":100})", R"({"RESPONSE_STATUS":100,"RESPONSE_INFO":{"id":[]}})"}) {
        service.misbehave(Fault::answer({.body = body}));
        for (const auto& call : calls)
            EXPECT_EQ(await(call).values.size(), 1u) << "call " << &call - calls << ' ' << body;
    }
    EXPECT_EQ(school->college(), "a");
}

TEST_F(Models, AListEndsAlsoWhereItsLastPageIsTheAnswerToEveryLaterOne) {
    const std::tuple<const char*, QString, std::size_t> cases[] = {
        {R"({"pageCount":2})", "122", 2},
        {R"({"pageCount":"2"})", "122", 2},
        {R"({"pageCount":1})", "123", 3},
        {R"({"pageCount":0})", "122", 3},
        {"null", "122", 3},
    };
    for (const auto& [page, topics, rows] : cases) {
        std::size_t shown = 0;
        for (int number = 1; number <= 3; ++number) {
            // The second page as if others had been taken out of it.
            const QString payload = number == 2 ? R"({"list":{"7":{"id":%1,"comment_count":%2}},"page":%3})"
                                                : R"({"list":[{"id":%1,"comment_count":%2}],"page":%3})";
            answerNextWith(payload.arg(topics[number - 1]).arg(number).arg(page).toUtf8());
            shown += valueOf(Topic::topicListWithPageNum(number)).size();
        }
        EXPECT_EQ(shown, rows) << page << ' ' << topics.toStdString();
    }
}

TEST_F(Models, PagesAreAskedForUntilTheLast) {
    Page page;
    page.totalPages = 2;
    EXPECT_EQ(page.nextPageNum(), 2);
    page.currentPage = 1;
    EXPECT_EQ(page.nextPageNum(), std::nullopt);
}

TEST_F(Models, FollowingAndTimingReportsDoNotKeepTheirReceivers) {
    service.misbehave(Fault::payload(json(R"({"times":{"video_length":5}})")));
    auto user = std::make_shared<User>();
    auto slot = std::make_shared<Schedule>();
    const auto following = user->followUserWithId("1");
    const auto report = slot->updateTimePauseTime(5, {}, {});
    EXPECT_EQ(user.use_count(), 1);
    user.reset();
    slot.reset();
    valueOf(following);
    EXPECT_FALSE(valueOf(report));
}

TEST_F(Models, OrderRowOffersWhatTheTimeAllows) {
    using enum OrderAction;
    const TestClock clock;
    const std::pair<std::chrono::seconds, OrderAction> startsIn[] = {
        {60min, Cancel},     {60min - 1s, None},       {11min, None},  {11min - 1s, EnterRoom},
        {-10min, EnterRoom}, {-15min + 1s, EnterRoom}, {-15min, None}, {-15min - 1s, Cancel},
    };
    for (const auto& [time, action] : startsIn)
        EXPECT_EQ(Order::orderTypeWithDate(MainQueue::now().addSecs(time.count())), action) << time.count();
}

TEST_F(Models, APhoneWithAWrongDateOffersTheWayIntoAMeetingInTime) {
    const QDateTime start = QDateTime::currentDateTime().addSecs(300);
    for (const auto error : {-2h, 2h}) {
        const TestClock clock(QDateTime::currentDateTime() + error);
        valueOf(Focus::focus());
        EXPECT_EQ(Order::orderTypeWithDate(start), OrderAction::EnterRoom);
    }
}

TEST_F(Models, AnAnswerThatWaitedWhileThePhoneSleptDoesNotSetTheClockBack) {
    TestClock clock;
    const Recorder answer(Focus::focus());
    clock.set(MainQueue::now().addSecs(3600));
    ASSERT_TRUE(runUntil([&] { return answer.hasEnded(); }));
    EXPECT_EQ(ServiceClock::now(), MainQueue::now());
}

TEST_F(Models, ActivityPhaseIsRoundedToTheSecond) {
    using enum ActivityPhase;
    const TestClock clock;
    const auto in = [](int milliseconds) { return MainQueue::now().addMSecs(milliseconds); };
    const std::tuple<QDateTime, QDateTime, ActivityPhase> cases[] = {
        {{}, {}, UnderWay},    {in(500), in(1001), UnderWay}, {in(1000), {}, NotStarted},
        {{}, in(1000), Ended}, {in(5000), in(-5000), Ended},
    };
    for (const auto& [start, end, phase] : cases) {
        Activity activity;
        activity.startTime = start;
        activity.endTime = end;
        EXPECT_EQ(activity.activityType(), phase);
    }
}

} // namespace
} // namespace mirovo
