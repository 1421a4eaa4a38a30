#include "app/shell/routes/Slots.h"
#include "tests/app/tour/Tour.h"

namespace mirovo {

namespace {

using namespace peers::sample;

class MemberTour : public Tour {
protected:
    MemberTour() : Tour("profile") {}

    void editTheProfile() {
        user.tap("avatarBtn");
        at("MineInfoVC", "personal-data");
        lookAt("昵称", "ChangeNameVC", "nickname");
        lookAt("个性签名", "ChangeCharacterSignatureVC", "signature");
        lookAt("标签", "EditLabelVC", "tags");
        user.back();
    }

    void visitAHost() {
        lookAt("我的评价", "MyOpinionListVC", "my-evaluations");
        user.tap("关注Tavren");
        at("FollowListVC", "follows");
        user.tap(Host.nickName);
        at("InfoVC", "host-page");
        lookAt("全部话题", "HostTopicListVC", "host-topics");
        user.scrollToEnd();
        at("InfoVC", "host-records");
        user.back();
        user.back();
    }

    void lookAtTheApplication() {
        user.tap("tipView");
        at("SellerVC", "application");
        lookAt("从事行业", "TradeListVC", "industries");
        window.visibleViewController()->push(loadScreen("SelectIndustryVC"));
        at("SelectIndustryVC", "industry-classes");
        user.back();
        user.scrollToEnd();
        at("SellerVC", "application-photos");
        for (int example = 0; example < 3; ++example) {
            user.tap("查看示例", example);
            at("SellerVC", "application-example");
            user.tapAt({20, 100});
        }
        user.tap("教育经历");
        at("EducationVC", "records");
        lookAt("武汉大学", "NewEducationVC", "education");
        user.back();
        user.tap("工作经历");
        lookAt("添加更多工作经历", "WorkExperienceVC", "work");
    }
};

struct HostProfileTour : Tour {
    HostProfileTour() : Tour("host") {}
};

TEST_F(MemberTour, LeadsThroughEveryScreen) {
    launchAs(Guest);
    user.tap("我的");
    at("MineVC", "centre");
    editTheProfile();
    visitAHost();
    lookAtTheApplication();
}

TEST_F(HostProfileTour, LeadsThroughEveryScreen) {
    launchAs(Host);
    user.tap("我的");
    at("MineVC", "centre");
    lookAt("avatarBtn", "MineInfoVC", "personal-data");
    lookAt("收到评价", "OpinionListVC", "evaluations");
    user.tap("我的粉丝");
    at("FanListVC", "fans");
    user.scrollTo("阿禾");
    lookAt("阿禾", "InfoVC", "member-page");
}

} // namespace

} // namespace mirovo
