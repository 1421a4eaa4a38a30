#include "app/base/HttpClient.h"
#include "app/data/Affix.h"
#include "app/data/ProvinceModel.h"
#include "app/data/Service.h"
#include "app/data/TradeSpecies.h"
#include "tests/app/data/EndpointsTest.h"

namespace mirovo {
namespace {

struct AccountEndpoints : Endpoints {
    const QString phone = "13912345678";

    QString code(const QString& to, CaptchaType type, const QString& name) {
        call(User::requestCaptchaWithPhone(to, type), "POST user/sendsms telephone=" + to + " type=" + name);
        return service.lastSmsCode(to);
    }

    void signIn() {
        const QString first = code(phone, CaptchaType::Register, "reg");
        call(User::validateCaptcha(phone, first), "POST user/check_code code=" + first + " telephone=" + phone);
        call(User::registerWithUsername(phone, "secret", "secret", first, "", SocialType::Weibo, "wb"),
             "POST user/register channel_id=channel_id client_system=1 code=* openid=wb password=secret "
             "rep_password=secret source=AppStore telephone=* type=2");
        call(User::resetPasswordWithPhone(phone, code(phone, CaptchaType::FindPassword, "find"), "second", "second"),
             "POST user/rest_password code=* password=second rep_password=second telephone=*");
        const auto user = call(User::loginWithUsername(phone, "second", "push"),
                               "POST user/login channel_id=push client_system=1 password=second telephone=*");
        call(User::changePasswordWithOldPassword("second", "third3", "third3"),
             "POST user/password + new_password=third3 password=second rep_password=third3");
        call(user->logout(), "POST user/logout +");
        center.setLoginUser(nullptr);
    }

    void socialAccounts() {
        const auto user = call(User::loginWithTheThirdWithType(SocialType::Weibo, "wb", ""),
                               "POST connect/login client_system=1 openid=wb type=2");
        call(user->bindThirdWithUsername(phone, "third3", {}, SocialType::QQ, "qq"),
             "POST user/bind_user channel_id=channel_id client_system=1 openid=qq password=third3 telephone=* type=1");
        call(User::bindTheThirdWithType(SocialType::WeChat, "wx"), "POST connect/bind + openid=wx type=0");
        call(User::unbindTheThirdWithType(SocialType::QQ), "POST connect/delete + type=1");
        EXPECT_THAT(call(User::checkBindState(), "POST connect/check +"), ElementsAre(true, false, true));
    }

    void profile() {
        const auto user = center.loginUser();
        const auto city = valueOf(ProvinceModel::provinceList()).at(0)->citys().at(0);
        const auto industry = valueOf(TradeSpecies::allTradeSpeciesList()).at(0)->speciesList().at(0);
        call(user->updateInfoWithNickName("阿青", "", User::SexUnchanged, {}, {}, {}),
             "POST user/perfect + nick_name=阿青");
        call(user->updateInfoWithNickName({}, "关于", 0, city->cityId(), industry->speciesId(), "身份"),
             "POST user/perfect + about_me=关于 city_id=* id_auth=身份 industry_id=* sex=0");
        EXPECT_EQ(user->city(), city->name());
        EXPECT_EQ(user->bussiness(), industry->name());
        call(user->toBeSellerWithIdInfo("教师", "李青", "简介", 1, city->cityId(), industry->speciesId()),
             "POST user/updateseller + about_me=简介 city_id=* id_auth=教师 industry_id=* name=李青 sex=1");
        EXPECT_EQ(user->sellerSuspend(), 2);
        EXPECT_TRUE(user->sellerApplyTime().isValid());
        EXPECT_EQ(call(std::make_shared<User>()->myInfo(), "GET user/my +")->idInfo(), "教师");
        EXPECT_EQ(call(std::make_shared<User>()->userInfo(), "GET user/user_info +")->nickName(), "阿青");
    }

    void phoneChange() {
        const QString hash = call(
            User::toChangePhoneWithOldPhone(phone, "third3", code(phone, CaptchaType::ChangePhone, "change_telephone")),
            "POST user/change_telephone_password + code=* password=third3 telephone=" + phone);
        call(User::changePhoneWithNewPhone("13900000000", code("13900000000", CaptchaType::Register, "reg"), hash),
             "POST user/change_telephone + code=* hash=" + hash + " telephone=13900000000");
    }

    void people() {
        const auto host = call(User::userDetailWithToUserId(Host.id), "GET user/view + id=101");
        EXPECT_EQ(host->educations().at(0)->college(), "浙江大学");
        call(host->followUserWithId(Host.id), "POST fans/focus_user + id=101");
        EXPECT_EQ(host->ifFocus(), 1);
        EXPECT_EQ(call(User::followedListWithPageNum(1), "GET fans/focus + page=1").at(0)->toUserId(), Host.id);
        call(host->unFollowUserWithId(Host.id), "POST fans/delete_user + id=101");
        EXPECT_EQ(host->ifFocus(), 0);
        call(User::followUserWithId(Guest.id, true), "POST fans/focus_user + id=102");
        call(User::reportUserWithId(Host.id, "甲"), "POST user/report + content=甲 id=101");
        call(User::userReportUser(Host.id, "乙"), "POST user/report + content=乙 id=101");
    }

    void hostsSide() {
        const auto host = service.actAs(Host);
        EXPECT_FALSE(call(User::fansListWithPageNum(1), "GET fans/my + page=1").at(0)->nickName().isEmpty());
        call(User::validateApplyWithPassword(Host.password,
                                             code(Host.telephone, CaptchaType::SetPayPassword, "pay_password")),
             "POST user/pay_password + code=* password=host123");
        const QString proof = code(Host.telephone, CaptchaType::ChangePayPassword, "pay_password");
        call(User::changeApplyPassword(HostPayPassword, proof),
             "POST user/update_pay_password + code=* pay_password=246810");
        call(User::setupApplyWithCaptcha(proof, "135790", "135790"),
             "POST user/set_pay_password + code=* pay_password=135790 rep_pay_password=135790");
        const double before = call(host->myIncome(), "GET user/income +")["balance"].toDouble();
        call(User::applyCash(19.9, 1, "135790", "林", "lin@pay"),
             "POST user/withdraw + account=lin@pay money=19.9 pay_password=135790 pay_type=1 true_name=林");
        call(User::applyCash(0.1, 2, "135790", "林", ""),
             "POST user/withdraw + money=0.1 pay_password=135790 pay_type=2 true_name=林");
        EXPECT_NEAR(valueOf(host->myIncome())["balance"].toDouble(), before - 20, 1e-6);
    }
};

TEST_F(AccountEndpoints, OfOneUsersLife) {
    signIn();
    socialAccounts();
    profile();
    phoneChange();
    people();
    hostsSide();
    expectAllCalled({"user", "connect", "fans"});
}

TEST_F(Endpoints, OfEducationAndWork) {
    service.actAs(Newcomer);
    const auto school = call(Education::addEducationWithCollege("大学", "系", "本科", "甲－至今"),
                             "POST education/create + departments=系 record=本科 school=大学 time=甲－至今");
    call(school->editEducationWithCollege("学院", "所", "硕士", "乙"),
         "POST education/update + departments=所 id=" + school->educationId() + " record=硕士 school=学院 time=乙");
    EXPECT_EQ(school->college() + school->academy() + school->degree() + school->educationTime(), "学院所硕士乙");
    call(school->deleteEducation(), "POST education/delete + id=" + school->educationId());

    const auto job =
        call(Job::addJobWithCompany("公司", "职员", "甲"), "POST job/create + company=公司 position=职员 time=甲");
    call(job->editJobWithCompany("工厂", "厂长", "乙"),
         "POST job/update + company=工厂 id=" + job->jobId() + " position=厂长 time=乙");
    EXPECT_EQ(job->company() + job->role() + job->jobTime(), "工厂厂长乙");
    call(job->deleteJob(), "POST job/delete + id=" + job->jobId());
    expectAllCalled({"education", "job"});
}

TEST_F(Endpoints, OfTagsPhotosAndFeedback) {
    service.actAs(Newcomer);
    const auto tag = call(Tag::addTagWithName("围棋"), "POST tag/create + name=围棋");
    EXPECT_EQ(call(Tag::myTags(), "GET tag/my +").at(0)->name(), "围棋");
    call(tag->deleteTag(), "POST tag/delete + id=" + tag->tagId());
    EXPECT_FALSE(call(Tag::recommendTags(), "GET tag/recommend").empty());

    const auto card =
        call(Affix::uploadImage(photo(), UploadType::IdCardBack), "POST attachment/upload + type=3 @upfile");
    EXPECT_EQ(QImage::fromData(valueOf(fetchBytes(card->url())), "JPEG").size(), photo().size());
    EXPECT_EQ(find(call(Affix::getAffixs(), "GET attachment/user +"), &Affix::affixType, 3)->url(), card->url());
    call(card->uploadTopicImage(photo()), "POST attachment/uploads + @upfiles[]");
    const auto uploads =
        call(Affix::uploadImages({photo(), photo()}), "POST attachment/uploads + @upfiles[] @upfiles[]");
    EXPECT_EQ(uploads.first.size(), 2u);
    const auto files = service.requests().back().files;
    EXPECT_THAT(files[0].fileName.toStdString(), testing::MatchesRegex("[0-9A-F-]{36}\\.jpg"));
    EXPECT_NE(files[0].fileName, files[1].fileName);
    EXPECT_EQ(files[0].type, "image/jpeg");

    call(Service::feedback("很好"), "POST feedback/create + content=很好");
    answerNextWith(R"({"count":"0","count_buy":3})");
    EXPECT_THAT(valueOf(Service::unreadMessages()), testing::Pair(0, 3));
    service.actAs(Host);
    EXPECT_GT(call(Service::unreadMessages(), "GET systemPushQueue/unread +").first.toInt(), 0);
    expectAllCalled({"tag", "attachment", "feedback", "systemPushQueue"});
}

} // namespace
} // namespace mirovo
