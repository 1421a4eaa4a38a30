#include "app/shell/account/PerfectInformationVC.h"
#include "app/shell/city/CityManager.h"
#include "app/ui/pictures/Images.h"
#include "tests/app/account/AccountScreenTest.h"
#include "tests/app/support/FakePhotoSource.h"

namespace mirovo {

namespace {

class Profile : public AccountScreenTest {
protected:
    static constexpr auto UploadPath = "api/attachment/upload";
    static constexpr auto CitiesPath = "api/site/proCity";

    FakePhotoSource photos;

    void present(const QJsonObject& userDic = {}) {
        service.actAs(Newcomer)->avatar = QString();
        window.present(std::make_shared<NavigationController>(loadFromNibFile<PerfectInformationVC>(userDic)));
        user.settle();
    }
    void chooseCity(const QStringList& rows, const QString& answer = "确定") {
        user.tap("residenceButton");
        for (const QString& row : rows)
            user.pick(row);
        user.answer(answer);
    }
    void choosePhoto(const QString& source, QSize size) {
        photos.photo = createImageWithColor(Qt::red, {{}, size});
        user.tap("cameraBtn");
        user.answer(source);
    }
    bool showsThePhoto() {
        const QImage avatar = button("cameraBtn").backgroundImage();
        return avatar.pixelColor(avatar.rect().center()).blue() < 10;
    }
    QSize uploadedSize() { return imageWithData(service.requests(UploadPath).back().files.at(0).data).size(); }
};

TEST_F(Profile, IsSavedOnceItIsCompleteAndSaysWhatItLacks) {
    present();
    shot("profile");
    EXPECT_EQ(user.texts().count("请选择"), 2);
    EXPECT_EQ(user.text("missingLabel"), "还缺少头像、昵称、性别、城市");
    const QString name = "一个名字特别特别长的苏小满 Su Xiaoman the Third";
    user.type("nickField", name);
    EXPECT_FALSE(isOn("completeBtn"));
    chooseCity({"浙江", "宁波"});
    EXPECT_EQ(user.text("cityLabel"), "浙江宁波");
    user.type("nickField", "");
    EXPECT_FALSE(isOn("completeBtn"));
    user.type("nickField", name);
    for (const auto& [answer, shown] : {std::pair{"男", "男"}, {"取消", "男"}, {"女", "女"}}) {
        user.tap("sexButton");
        shot("profile-sex");
        user.answer(answer);
        EXPECT_EQ(user.text("sexLabel"), shown);
    }
    EXPECT_EQ(user.text("missingLabel"), "还缺少头像");
    EXPECT_FALSE(isOn("completeBtn"));
    choosePhoto("从手机相册选择", {300, 300});
    user.tap("确定");
    EXPECT_EQ(user.text("missingLabel"), "");
    shot("profile-filled");

    expectNothingOnExpiry("api/user/perfect", "completeBtn");
    service.misbehave("api/user/perfect", Fault::refuse(QString("昵称含有不允许使用的字符，").repeated(5)).once());
    user.tap("completeBtn");
    shot("profile-refused");
    EXPECT_TRUE(readAlert().startsWith("资料填写错误|昵称含有"));
    user.tap("completeBtn");
    EXPECT_EQ(user.screenName(), Home);
    EXPECT_EQ(center.loginUser()->nickName(), name);
    EXPECT_THAT(center.loginUser()->city().toStdString(), testing::HasSubstr("宁波"));
    EXPECT_EQ(lastForm("api/user/perfect")["sex"], "0");
}

TEST_F(Profile, ShowsWhatIsKnownAndAsksForTheRest) {
    const std::tuple<std::function<void(User&)>, QString, std::function<void()>> gaps[] = {
        {[](User& guest) { guest.avatar = QString(); }, "还缺少头像",
         [this] {
             choosePhoto("从手机相册选择", {300, 300});
             user.tap("确定");
         }},
        {[](User& guest) { guest.sex = Number(); }, "还缺少性别",
         [this] {
             user.tap("sexButton");
             user.answer("女");
         }}};
    for (const auto& [lose, word, complete] : gaps) {
        lose(*service.actAs(Guest));
        window.present(std::make_shared<NavigationController>(loadFromNibFile<PerfectInformationVC>()));
        EXPECT_EQ(user.text("nickField"), Guest.nickName);
        EXPECT_EQ(user.text("cityLabel"), center.loginUser()->city());
        EXPECT_EQ(user.text("missingLabel"), word);
        EXPECT_FALSE(isOn("completeBtn"));
        complete();
        shot("profile-known");
        user.tap("completeBtn");
        EXPECT_EQ(user.screenName(), Home);
    }
}

TEST_F(Profile, GoesAwayWithTheLogin) {
    present();
    center.setLoginUser(nullptr);
    EXPECT_EQ(user.screenName(), Home);
}

TEST_F(Profile, TheCitySheetStartsAtTheLastChoice) {
    present();
    chooseCity({"广东", "珠海"});
    chooseCity({"江苏"}, "取消");
    user.tap("residenceButton");
    shot("profile-city");
    user.answer("确定");
    EXPECT_EQ(user.text("cityLabel"), "广东珠海");
    chooseCity({"江苏"});
    EXPECT_EQ(user.text("cityLabel"), "江苏南京");
}

TEST_F(Profile, TheCitySheetFetchesAListThatHasNotCome) {
    service.misbehave(CitiesPath, Fault::payload({{"list", QJsonArray()}}));
    CityManager::sharedManager().getCityList();
    user.settle();
    service.misbehave(CitiesPath, Fault::refuse("忙"));
    present();
    user.tap("residenceButton");
    user.answer("确认");
    EXPECT_EQ(user.text("cityLabel"), "请选择");
    service.behave();
    chooseCity({});
    EXPECT_EQ(user.text("cityLabel"), "北京北京");
}

TEST_F(Profile, ThePickerFallsBackToFirstRows) {
    present();
    for (const auto& [province, city, selected] :
         {std::tuple{"浙江", "深圳", "浙江杭州"}, {"火星", "宁波", "北京北京"}, {"浙江", "", "北京北京"}}) {
        AddressPickerView picker;
        picker.setData(province, city);
        EXPECT_EQ(picker.address().value().province + picker.address().value().city, selected);
    }
}

TEST_F(Profile, ALibraryPhotoShowsOnceItIsUploaded) {
    present();
    for (const Fault& fault : {Fault::expiredLogin(), Fault::refuse("太大")}) {
        service.misbehave(UploadPath, fault.once());
        choosePhoto("从手机相册选择", {900, 600});
        user.tap("确定");
        EXPECT_FALSE(showsThePhoto());
        EXPECT_FALSE(user.isLoading());
    }
    EXPECT_EQ(readAlert(), "上传头像失败|太大|确认");
    EXPECT_FALSE(user.question());

    choosePhoto("从手机相册选择", {900, 600});
    user.tap("确定");
    EXPECT_TRUE(showsThePhoto());
    EXPECT_EQ(uploadedSize(), QSize(210, 210));
    choosePhoto("从手机相册选择", {100, 100});
    user.tap("确定");
    EXPECT_EQ(uploadedSize(), QSize(100, 100));
}

TEST_F(Profile, ACameraPhotoIsCroppedFirst) {
    present();
    choosePhoto("拍照", {900, 1200});
    shot("profile-crop");
    user.tap("取消");
    EXPECT_EQ(user.screenName(), "PerfectInformationVC");
    EXPECT_THAT(service.requests(UploadPath), IsEmpty());

    choosePhoto("拍照", {900, 1200});
    user.tap("确定");
    EXPECT_TRUE(showsThePhoto());
    EXPECT_EQ(uploadedSize().width(), 210);
    EXPECT_NEAR(uploadedSize().height(), 210 * (window.height() / 2) / window.width(), 1);
}

TEST_F(Profile, StartsFromASocialAccount) {
    const QString picture = service.actAs(Host)->avatar();
    present({{"nickname", "阿青"}, {"sex", 1}, {"headimgurl", picture}});
    chooseCity({"浙江"});
    shot("profile-social");
    user.tap("completeBtn");
    EXPECT_EQ(center.loginUser()->nickName(), "阿青");
    EXPECT_EQ(center.loginUser()->sex().toInt(), 1);
    EXPECT_FALSE(center.loginUser()->avatar().isEmpty());
}

TEST_F(Profile, ASocialPictureThatComesLateGivesWayOnlyToAnOwnPhoto) {
    const QString picture = service.actAs(Host)->avatar();
    // Nobody waits for the list of cities below.
    CityManager::sharedManager().getCityList();
    user.settle();
    for (const bool takesPhoto : {false, true}) {
        service.clearRequests();
        service.misbehave(QUrl(picture).path().mid(1), Fault::hold());
        user.setWaitsForNetwork(false);
        present({{"nickname", "阿青"}, {"sex", 2}, {"headimgurl", picture}});
        chooseCity({"浙江"});
        EXPECT_FALSE(isOn("completeBtn"));
        if (takesPhoto) {
            choosePhoto("从手机相册选择", {100, 100});
            user.tap("确定");
            user.waitUntil([this] { return showsThePhoto(); }, "the own photo");
        }

        service.release();
        user.setWaitsForNetwork(true);
        user.settle();
        EXPECT_EQ(showsThePhoto(), takesPhoto);
        EXPECT_EQ(service.requests(UploadPath).size(), 1u);
        user.tap("completeBtn");
        EXPECT_EQ(user.screenName(), Home);
    }
}

TEST_F(Profile, WaitsForAnAvatarWhenTheSocialOneCannotBeHad) {
    present({{"nickname", "阿青"}, {"sex", 1}, {"headimgurl", service.baseUrl().toString() + "gone.png"}});
    chooseCity({});
    EXPECT_FALSE(isOn("completeBtn"));
    EXPECT_THAT(service.requests(UploadPath), IsEmpty());
    user.tap("cameraBtn");
    shot("profile-avatar");
    user.answer("取消");
    choosePhoto("从手机相册选择", {300, 300});
    user.tap("确定");
    EXPECT_TRUE(isOn("completeBtn"));
}

TEST_F(Profile, GoesWithTheLoginEvenFromUnderThePicker) {
    present();
    choosePhoto("从手机相册选择", {300, 300});
    center.setLoginUser(nullptr);
    EXPECT_EQ(user.screenName(), Home);
}

} // namespace

} // namespace mirovo
