#include "app/ui/controls/Carousel.h"
#include "tests/app/market/MarketTest.h"

#include <QTest>

namespace mirovo {

namespace {

using Home = MarketTest;

TEST_F(Home, BannersMoveOnAndOpenWhatTheyName) {
    for (const char* screen : {"ActivityVC", "TopicDetailVC", "InfoVC", "WebViewController"}) {
        user.tap("imagePlayerView");
        EXPECT_EQ(user.screenName(), screen);
        EXPECT_FALSE(user.question());
        user.back();
        user.drag({300, 200}, {-250, 0});
    }
    EXPECT_TRUE(user.sees("一元赢取一对一交流"));
    user.wait(Carousel::Interval);
    EXPECT_TRUE(user.sees("本周精选话题"));
}

TEST_F(Home, LoadsAnewWithItsBannersWithoutTakingATapAway) {
    constexpr auto Path = "api/focus/index";
    const auto banner = [](int number) {
        return QJsonObject{{"id", number},
                           {"title", QString("横幅%1").arg(number)},
                           {"upfile", QString::number(number)},
                           {"link", TopicId},
                           {"type", 2}};
    };
    const auto serve = [&](const QJsonArray& banners) {
        service.misbehave(Path, Fault::payload({{"list", banners}}));
        center.refreshList.execute();
        user.settle();
    };
    serve({banner(1), banner(2)});
    user.wait(Carousel::Interval);
    EXPECT_TRUE(user.sees("横幅2"));
    serve({banner(1), banner(2)});
    EXPECT_TRUE(user.sees("横幅2")) << "the same go on from where they are";
    serve({banner(3)});
    EXPECT_TRUE(user.sees("横幅3"));
    user.tapDuring("imagePlayerView", [&] { serve({banner(4)}); });
    EXPECT_EQ(user.screenName(), "TopicDetailVC");
    user.back();
    serve({});
    user.wait(Carousel::Interval);
    user.tap("imagePlayerView");
    EXPECT_EQ(user.screenName(), "IndexVC");

    user.tapDuring("从零到一做一款产品", [&] { serve({}); });
    EXPECT_EQ(user.screenName(), "TopicDetailVC");
    service.clearRequests();
    user.back();
    EXPECT_EQ(service.requests("api/topic/index").size(), 1u);

    service.misbehave("api/topic/index", Fault::payload({{"list", QJsonArray{QJsonObject{{"id", 1}}}}}));
    center.refreshList.execute();
    user.tap("互联网");
    EXPECT_EQ(user.screenName(), "FamousVC") << "only the rows have changed";
}

TEST_F(Home, OnlyAnApprovedHostCanPublishAndTheMeetingsClearTheDots) {
    const auto shows = [this](const QString& name) { return window.findChild<QWidget*>(name)->isVisible(); };
    become(Guest);
    EXPECT_FALSE(shows("icn_bar_publish"));
    become(Host);
    EXPECT_TRUE(shows("icn_bar_publish"));
    EXPECT_TRUE(shows("unreadRedHost"));
    user.tap("我的Mirovo");
    EXPECT_FALSE(shows("unreadRedHost"));
    center.setLoginUser(nullptr);
    EXPECT_FALSE(shows("icn_bar_publish"));
    EXPECT_FALSE(user.sees("进入聊天室"));
}

TEST_F(Home, ADotThatComesWhileTheMeetingsShowIsTappedAway) {
    become(Host);
    user.tap("我的Mirovo");
    const auto loadsAtTap = [this](const char* target) {
        center.readRedDotSignal.send(false);
        service.clearRequests();
        user.tap(target);
        return service.requests("api/topic/room").size();
    };
    const QWidget& dot = *window.findChild<QWidget*>("unreadRedHost");
    for (const char* target : {"我的Mirovo", "首页"}) {
        EXPECT_EQ(loadsAtTap(target), 1U);
        EXPECT_FALSE(dot.isVisible());
    }
    user.tap("发现");
    EXPECT_EQ(loadsAtTap("首页"), 1U);
    user.tap("为你精选");
    EXPECT_EQ(loadsAtTap("首页"), 0U);
    EXPECT_TRUE(dot.isVisible());
}

TEST_F(Home, AListThatFailedCanBeTriedAgain) {
    service.misbehave("api/topic/right_away", Fault::cut().once());
    user.tap("发现");
    user.tap("重试");
    user.tap("预约");
    EXPECT_EQ(user.screenName(), "LoginVC");

    const QString reason = QString("请先完成实名认证。").repeated(9);
    window.resize(Window::SmallestSize);
    service.misbehave("api/topic/index", Fault::refuse(reason).once());
    window.setRootViewController(std::make_shared<NavigationController>(loadScreen("RecommendVC")));
    const auto& text = user.find<Label>(reason);
    EXPECT_EQ(text.height(), text.heightForWidth(text.width())) << "there is little room under the banners";
    user.tap("重试");
    user.scrollTo("从零到一做一款产品");
}

TEST_F(Home, ExpertsArePagedByCategory) {
    user.tap("互联网");
    EXPECT_TRUE(user.sees("林知远") && user.sees("陈默"));
    user.tap("软件开发");
    EXPECT_FALSE(user.sees("林知远"));
    user.swipeRight();
    EXPECT_FALSE(user.sees("陈默"));
    user.drag({300, 300}, {-90, 0});
    user.tap("约见");
    EXPECT_EQ(user.screenName(), "LoginVC");
    user.tap("icn_close");
    become(Guest);
    user.tap("约见");
    EXPECT_TRUE(user.sees("请选择话题"));
}

TEST_F(Home, ABarOfCategoriesIsDraggedWithoutAChoiceAndATouchStopsIt) {
    constexpr auto Path = "api/site/sellers";
    QJsonArray classes;
    for (int number = 1; number <= 12; ++number)
        classes << QJsonObject{{"id", number}, {"name", QString("分类%1").arg(number)}};
    service.misbehave(Path, Fault::payload({{"head", QJsonObject{{"list", classes}}}}));
    user.tap("互联网");
    const auto place = [this](const QWidget& title) { return title.mapTo(&window, title.rect().center()); };
    service.clearRequests();
    user.drag(place(user.find("分类4")), {-100, 0});
    EXPECT_THAT(service.requests(Path), IsEmpty());

    const QWidget& next = user.find("分类7");
    QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, place(user.find("分类6")));
    clock.advance(100ms);
    const QPoint finger = place(next);
    QTest::mousePress(window.windowHandle(), Qt::LeftButton, {}, finger);
    clock.advance(200ms);
    EXPECT_EQ(place(next), finger);
    QTest::mouseRelease(window.windowHandle(), Qt::LeftButton, {}, finger);
    user.settle();
    // The two requests have connections of their own, so the later one may come first.
    QStringList chosen;
    for (const auto& request : service.requests(Path))
        chosen << request.query.value("class_id");
    EXPECT_THAT(chosen, testing::UnorderedElementsAre("6", "7"));
}

class Search : public MarketTest {
protected:
    static constexpr auto Path = "api/site/search";

    Search() { user.tap("icn_bar_search"); }
};

TEST_F(Search, AHotWordSearchesOnceAndOnlyTheNewestAnswerCounts) {
    user.tap("咖啡");
    EXPECT_EQ(service.requests(Path).size(), 1u);
    EXPECT_TRUE(user.sees("叶知秋"));

    whileHeld(Path, [this] {
        user.type("searchBar", "林");
        user.waitUntil([this] { return service.requests(Path).size() == 2; }, "the slow search");
        EXPECT_FALSE(user.sees("叶知秋"));
        service.misbehave(Path, Fault::delay(0ms));
        user.type("searchBar", "周");
        user.waitUntil([this] { return user.sees("周野"); }, "the newer search");
    });
    EXPECT_FALSE(user.sees("林知远"));
    EXPECT_FALSE(user.isLoading());
}

TEST_F(Search, TheHotWordsCanBeTappedWhileNothingIsSearched) {
    whileHeld(Path, [this] {
        user.type("searchBar", " ");
        user.tap("咖啡");
    });
    EXPECT_TRUE(user.sees("叶知秋"));
}

TEST_F(Search, PagesUntilTheLastPage) {
    user.type("searchBar", "。");
    for (int turn = 0; turn < 3; ++turn)
        user.scrollToEnd();
    EXPECT_TRUE(user.sees("从工程师到技术负责人"));
    EXPECT_TRUE(user.sees("没有更多了"));
    EXPECT_EQ(service.requests(Path).size(), 2u);
}

using Activities = MarketTest;

TEST_F(Activities, AreJoinedByPayingWhileTheyRun) {
    become(Guest);
    go(route::ActivityDetail{ComingActivityId});
    EXPECT_TRUE(user.sees("等待开始"));
    EXPECT_FALSE(user.find("我要参与").isEnabled());
    go(route::ActivityDetail{RunningActivityId});
    const int participants = user.text("countLabel").split(' ').last().toInt();
    user.tap("我要参与");
    pay();
    service.clearRequests();
    user.tap("完成");
    EXPECT_EQ(user.text("countLabel"), QString("已参与 %1").arg(participants + 1));
    EXPECT_THAT(service.requests("api/activity/view"), IsEmpty());
    EXPECT_FALSE(user.find("已参与").isEnabled());
    user.tap("participant", 2);
    EXPECT_EQ(user.screenName(), "InfoVC");
    user.back();
    center.setLoginUser(nullptr);
    EXPECT_TRUE(user.find("我要参与").isEnabled());
}

TEST_F(Activities, AreNotOfferedToWhoHasPaidThoughWeChatsAnswerGotLost) {
    become(Guest);
    go(route::ActivityDetail{RunningActivityId});
    user.tap("我要参与");
    user.tap("立即支付");
    service.misbehave("social/wechat/confirm", Fault{.cuts = true}.once());
    user.answer("确认支付");
    user.tap("立即支付");
    EXPECT_EQ(alert(), "支付失败/您已参加该活动");
    user.answer("确认");
    user.back();
    EXPECT_FALSE(user.find("已参与").isEnabled());
}

TEST_F(Activities, AreNotOfferedToWhoHasPaidThoughTheServiceLearnsOfItLate) {
    become(Guest);
    go(route::ActivityDetail{RunningActivityId});
    user.tap("我要参与");
    payUnnoticed();
    user.tap("完成");
    user.back();
    go(route::ActivityDetail{RunningActivityId});
    EXPECT_FALSE(user.find("已参与").isEnabled());
}

TEST_F(Activities, BeginAndEndWhileTheirPageShows) {
    become(Guest);
    go(route::ActivityDetail{ComingActivityId});
    for (const auto& [days, phase, button] : {std::tuple{3, "进行中", "我要参与"}, {10, "已结束", "查看结果"}}) {
        clock.set(MainQueue::now().addDays(days));
        user.wait(10s);
        EXPECT_TRUE(user.sees(phase));
        EXPECT_TRUE(user.find(button).isEnabled());
    }
}

} // namespace

} // namespace mirovo
