#include "app/data/Job.h"
#include "tests/app/market/MarketTest.h"

namespace mirovo {

namespace {

class Profile : public MarketTest {
protected:
    Profile() { become(Guest); }
};

TEST_F(Profile, TheCentreFollowsWhoIsLoggedIn) {
    user.tap("我的");
    EXPECT_TRUE(user.sees("咖啡") && user.sees("够牛吗?马上升级为Tavren吧!"));
    EXPECT_FALSE(user.sees("我的粉丝"));
    center.loginUser()->userType = 1;
    center.loginUser()->sellerSuspend = 3;
    EXPECT_TRUE(user.sees("您的审核不通过,可再次升级Tavren"));

    become(Host);
    EXPECT_TRUE(user.sees("创业") && user.sees("我的粉丝") && user.sees("我的收入"));
    EXPECT_FALSE(user.sees("咖啡"));
    center.setLoginUser(nullptr);
    EXPECT_FALSE(user.sees("创业"));
    user.tap("我的订单");
    EXPECT_EQ(user.screenName(), "LoginVC");
}

TEST_F(Profile, TwoFailedRequestsGiveOneAlert) {
    service.misbehave(Fault::refuse("忙"));
    user.tap("我的");
    EXPECT_EQ(alert(), "获取信息出错/忙");
    user.answer("确认");
    EXPECT_FALSE(user.question());
}

TEST_F(Profile, EachChangeIsSavedAloneAndAnEditorKeepsItsTextUntilThen) {
    using Form = QMap<QString, QString>;
    openMine("avatarBtn");
    user.tap("性别");
    user.answer("男");
    EXPECT_EQ(lastForm("api/user/perfect"), (Form{{"sex", "1"}}));
    choose("居住地", "四川");
    EXPECT_THAT(lastForm("api/user/perfect").keys(), ElementsAre("city_id"));
    EXPECT_TRUE(user.sees("成都"));
    pickPhoto("头像");
    EXPECT_EQ(QImage::fromData(service.requests("api/attachment/upload").at(0).files.at(0).data).size(),
              QSize(210, 210));

    user.tap("昵称");
    user.type("textField", "小满");
    service.misbehave("api/user/perfect", Fault::expiredLogin());
    user.tap("保存");
    EXPECT_EQ(lastForm("api/user/perfect"), (Form{{"nick_name", "小满"}}));
    EXPECT_EQ(user.screenName(), "ChangeNameVC");
}

TEST_F(Profile, TagsAreAddedAndDeleted) {
    openMine("avatarBtn");
    whileHeld("api/tag/recommend", [this] {
        user.tap("标签");
        user.waitUntil([this] { return user.sees("旅行 X"); }, "the own tags");
    });
    user.tap("摄影");
    user.tap("旅行 X");
    user.tap("自定义标签");
    user.type("textField", "猫\n");
    EXPECT_TRUE(user.sees("已选择标签(3/5)"));
    user.tap("保存");
    user.back();
    EXPECT_TRUE(user.sees("摄影") && user.sees("猫"));
    EXPECT_FALSE(user.sees("旅行"));
}

TEST_F(Profile, ARecordIsCreatedOnceEditedAndDeleted) {
    openMine("tipView");
    user.tap("工作经历");
    user.tap("添加更多工作经历");
    user.type("placeField", "远山");
    user.type("subjectField", "编辑");
    choose("startRow");
    EXPECT_FALSE(user.find("保存").isEnabled());
    user.tap("至今");
    whileHeld("api/job/create", [this] {
        user.tap("保存");
        user.tap("保存");
    });
    EXPECT_EQ(service.requests("api/job/create").size(), 1u);
    EXPECT_TRUE(user.sees("2016-12-30－至今,编辑"));

    user.tap("远山");
    user.tap("至今");
    choose("endRow", "2015年");
    user.tap("保存");
    EXPECT_TRUE(user.sees("2016-12-30－2015-12-30,编辑"));
    user.tap("拾光文化");
    user.tap("删除");
    ASSERT_EQ(center.loginUser()->jobs().size(), 1u);
    EXPECT_EQ(center.loginUser()->jobs().front()->company(), "远山");
}

TEST_F(Profile, AnUploadLandsOnThePhotoThatItWasPickedFor) {
    whileHeld("api/attachment/user", [this] {
        openMine("tipView");
        EXPECT_TRUE(user.isLoading());
    });
    user.tap("姓名");
    user.type("textField", "苏满\n");
    user.tap("身份认证");
    user.type("textView", "运营经理");
    user.tap("保存");
    user.scrollToEnd();
    whileHeld("api/attachment/upload", [this] {
        pickPhoto("photoButtons_1");
        user.tap("photoButtons_0");
    });
    user.answer("取消");
    EXPECT_EQ(lastForm("api/attachment/upload")["type"], "3");
    EXPECT_FALSE(user.find("提交").isEnabled());

    pickPhoto("photoButtons_0");
    user.tap("提交");
    user.tap("tipView");
    EXPECT_FALSE(user.sees("提交"));
    user.tap("姓名");
    EXPECT_EQ(user.screenName(), "SellerVC");
}

TEST_F(Profile, AHostsPageStandsWithoutItsTopicsAndTellsOnlyOfAFollowThatWasMade) {
    service.misbehave("api/topic/user_list", Fault::refuse("忙"));
    go(route::UserPage{Host.id});
    EXPECT_TRUE(user.sees("浙江大学"));
    EXPECT_FALSE(user.sees("话题"));
    service.misbehave("api/fans/delete_user", Fault::refuse("忙").once());
    user.tap("已关注");
    EXPECT_FALSE(user.question());
    user.tap("已关注");
    EXPECT_EQ(alert(), "取消关注成功/");
}

TEST_F(Profile, TwoQuickUnfollowsBothLeaveTheList) {
    openMine("关注Tavren");
    const auto followed = user.texts().count("取消关注");
    whileHeld("api/fans/focus", [this] {
        service.clearRequests();
        user.tap("取消关注");
        user.waitUntil([this] { return !service.requests("api/fans/focus").empty(); }, "the first reload");
        user.tap("取消关注", 1);
        user.waitUntil([this] { return service.requests("api/fans/delete_user").size() == 2; }, "the second unfollow");
    });
    EXPECT_EQ(user.texts().count("取消关注"), followed - 2);
}

} // namespace

} // namespace mirovo
