#include "app/shell/routes/Slots.h"
#include "tests/app/tour/Tour.h"

namespace mirovo {

namespace {

using namespace peers::sample;

class DiscoverTour : public Tour {
protected:
    DiscoverTour() : Tour("discover") {}

    void seeTheTabs() {
        at("IndexVC", "home");
        user.scrollBy(400);
        at("IndexVC", "home-topics");
        user.scrollBy(-400);
        user.tap("发现");
        at("DiscoverVC", "meet-now");
        user.tap("广场动态");
        at("DiscoverVC", "feed");
        user.tap("首页");
    }

    void browseTheExperts() {
        lookAt("心理情感", "FamousVC", "experts");
        QJsonArray subClasses;
        for (const QString& name : QString("产品经理 软件开发 运营增长 交互设计 数据分析 人工智能 网络安全").split(' '))
            subClasses << QJsonObject{{"id", "2"}, {"name", name}};
        service.misbehave("api/site/sellers",
                          peers::Fault::payload({{"head", QJsonObject{{"id", "1"}, {"list", subClasses}}}}).once());
        user.tap("互联网");
        user.tap("更多");
        at("FamousVC", "categories");
        user.back();
    }

    void search() {
        user.tap("icn_bar_search");
        at("NewSearchVC", "hot-words");
        user.tap("产品");
        at("NewSearchVC", "results");
        service.misbehave("api/site/search", peers::Fault::cut().once());
        user.paste("searchBar", "设计");
        at("NewSearchVC", "failed");
        user.back();
    }

    void seeTheActivities() {
        open(*window.visibleViewController(), route::ActivityDetail{RunningActivityId});
        at("ActivityVC", "activity");
        lookAt("countLabel", "DidSeeVC", "participants");
        lookAt("我要参与", "PayVC", "activity-payment");
        user.scrollToEnd();
        at("ActivityVC", "activity-text");
        open(*window.visibleViewController(), route::ActivityDetail{EndedActivityId});
        at("ActivityVC", "activity-ended");
        lookAt("查看结果", "ActivityResultVC", "activity-result");
    }
};

TEST_F(DiscoverTour, LeadsThroughEveryScreen) {
    launchAs(Guest);
    seeTheTabs();
    browseTheExperts();
    search();
    seeTheActivities();
}

} // namespace

} // namespace mirovo
