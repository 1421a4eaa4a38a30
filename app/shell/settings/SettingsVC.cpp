#include "app/shell/settings/SettingsVC.h"

#include "app/base/Settings.h"
#include "app/data/ModelCenter.h"
#include "app/data/StoredLogin.h"
#include "app/shell/meeting/MeetingEnds.h"
#include "app/shell/platform/SinaWeiboClass.h"
#include "app/shell/platform/WeChatClass.h"
#include "app/shell/routes/Slots.h"
#include "app/ui/Screen.h"
#include "app/ui/screens/Window.h"

#include <QCoreApplication>

namespace mirovo {

MIROVO_REGISTER(SettingsVC);

namespace {

const QString untitled = " ";
const QString socialSection = "社交账号绑定";
constexpr auto BindingFailed = "绑定失败";

void forgetLogin(const Ref<User>& user) {
    ModelCenter& center = ModelCenter::sharedCenter();
    if (center.hasNewLoginSince(user))
        return;
    StoredLogin::clear();
    center.setLoginUser(nullptr);
    center.loginSignal.send(false);
    center.signOutSignal.send();
    center.conferenceProgressSignal.send(ConferenceProgress::Leave);
}

} // namespace

void SettingsVC::viewDidLoad() {
    LoadingTableViewController::viewDidLoad();
    // The cells draw the lines between them.
    tableView->setSeparatorColor(theme::Clear);
    fillWhileShown(*this, ModelCenter::sharedCenter().refreshList, [this] { initCheckBindStatus(); });
}

void SettingsVC::viewWillFirstAppear() {
    LoadingTableViewController::viewWillFirstAppear();
    // After an expired login the screen stays, and somebody else may sign in over it.
    ModelCenter::sharedCenter().followLoginUser().subscribe(bag(), [this] {
        _bindingCheck.dispose();
        if (std::exchange(_bindings, {}))
            refresh();
        initCheckBindStatus();
    });
    // A social login has its profile only by then.
    ModelCenter::sharedCenter().loginSignal.subscribe(bag(), [this] { refresh(); });
}

SettingsVC::LoadingCommand SettingsVC::createCommand() {
    return LoadingCommand([this] { return Signal<QVariantMap>::just(rowData()); });
}

QVariantMap SettingsVC::rowData() const {
    const auto row = [this](const QString& title, const QString& detail = "", bool hasLine = false) {
        return QVariantMap{{"kTitle", title}, {"kText", _bindings ? detail : ""}, {"kType", int(hasLine)}};
    };
    const auto bindingText = [this](SocialType type) { return isBound(type) ? "解绑" : "绑定"; };
    const Ref<User>& user = ModelCenter::sharedCenter().loginUser();
    return {{"kPhone", row("手机", user ? user->telephone() : "")},
            {"kPayPassword", row("提现密码管理")},
            {"kWeibo", row("微博", bindingText(SocialType::Weibo), true)},
            {"kWeixin", row("微信", bindingText(SocialType::WeChat))},
            {"kAbout", row("关于Mirovo", "v" + QCoreApplication::applicationVersion(), true)},
            {"kFeedback", row("意见反馈")},
            {"kPassword", row("修改密码")}};
}

TableModelPtr SettingsVC::configDataSourceWithObject(const QVariantMap& rowData) {
    const auto row = [&](const QString& key, auto tap) {
        return actions().attachToObject(NINibCellObject::objectWithNib("SettingsCell", rowData[key].toMap()), tap);
    };
    // The login may have expired under this screen.
    const auto ownRow = [&](const QString& key, std::function<void()> open) {
        return row(key, [this, open = std::move(open)] {
            if (requireLogin(*this))
                open();
        });
    };
    const auto checkIdentityFor = [this](CaptchaType purpose) {
        return [this, purpose] { push(screenFor(route::IdentityCheck{purpose})); };
    };
    std::vector<TableViewModel::Entry> entries;
    const auto addSection = [&](const QString& title, std::initializer_list<Row> rows) {
        entries.emplace_back(title);
        entries.insert(entries.end(), rows.begin(), rows.end());
    };

    addSection(untitled, {ownRow("kPhone", checkIdentityFor(CaptchaType::ChangePhone))});
    if (const Ref<User>& user = ModelCenter::sharedCenter().loginUser(); user && user->isApprovedHost()) {
        const bool hasOne = user->havePaypassword().toInt() != 0;
        addSection(untitled, {ownRow("kPayPassword", checkIdentityFor(hasOne ? CaptchaType::ChangePayPassword
                                                                             : CaptchaType::SetPayPassword))});
    }
    addSection(socialSection,
               {ownRow("kWeibo", [this] { touchWeibo(); }), ownRow("kWeixin", [this] { touchWechat(); })});
    addSection(untitled, {row("kAbout", XKPushNibControllerAction("AboutUsVC")),
                          ownRow("kFeedback", [this] { push(loadScreen("FeedbackVC")); })});
    addSection(untitled, {ownRow("kPassword", [this] { push(loadScreen("ResettingPasswordVC")); })});
    addSection(untitled,
               {actions().attachToObject(NINibCellObject::objectWithNib("TextCenterCell"), [this] { logout(); })});
    return makeModel(entries);
}

double SettingsVC::heightForHeaderInSection(int section) {
    return dataSource()->titleForHeaderInSection(section) == socialSection ? 36 : 15;
}

void SettingsVC::initCheckBindStatus() {
    if (!ModelCenter::sharedCenter().loginUser())
        return;
    _bindingCheck = afterTap(User::checkBindState()).listen([this](const std::array<bool, 3>& bindings) {
        _bindings = bindings;
        refresh();
    });
}

void SettingsVC::touchWeibo() {
    if (isBound(SocialType::Weibo))
        return askToUnbind(SocialType::Weibo, "微博");
    if (!SinaWeiboClass::shared().isInstalled())
        return Alert::show("没有安装微博", "请安装微博", "确认");
    const auto asking =
        SinaWeiboClass::shared().oAuthSinaWeibolandingWithRedirectURI(Settings::value(Settings::WeiboRedirectUri));
    ModelCenter::sharedCenter().whileLoginLasts(asking).subscribe(bag(), [this](const WeiboAuthorization& answer) {
        if (answer.code == WeiboAuthorization::Granted)
            bindTheThirdWitnOpenId(answer.user["userId"].toString(), SocialType::Weibo);
    });
}

void SettingsVC::touchWechat() {
    if (isBound(SocialType::WeChat))
        return askToUnbind(SocialType::WeChat, "微信");
    if (!WeChatClass::shared().isInstalled())
        return Alert::show("未安装微信", "请先安装微信", "确认");
    const auto asking = WeChatClass::shared().sendAuth(WeChatClass::UserInfoScope, "234",
                                                       Settings::value(Settings::WeChatAppId), *this);
    const auto bind = [this](const QJsonObject& user) {
        bindTheThirdWitnOpenId(user["openid"].toString(), SocialType::WeChat);
    };
    const auto tellWhy = [](const Error& error) {
        if (!WeChatClass::isUsersChoice(error))
            Alert::show(BindingFailed, error, "确认");
    };
    whileLoading(ModelCenter::sharedCenter().whileLoginLasts(asking)).subscribe(bag(), bind, tellWhy);
}

void SettingsVC::bindTheThirdWitnOpenId(const QString& openId, SocialType type) {
    changeBinding(User::bindTheThirdWithType(type, openId), BindingFailed);
}

void SettingsVC::askToUnbind(SocialType type, const QString& name) {
    const QString question = QString("确定要解除账号与%1的关联吗?\n解除后将无法使用%1登陆此账号。").arg(name);
    Alert::confirm("解除绑定", question, "取消", "确定").subscribe(bag(), [this, type] {
        changeBinding(User::unbindTheThirdWithType(type), "解除绑定失败");
    });
}

void SettingsVC::changeBinding(const Signal<bool>& change, const QString& failureTitle) {
    // A refusal too may mean that the rows are out of date, here and where this screen was opened anew meanwhile.
    const auto check = [this] {
        initCheckBindStatus();
        if (appearance() == Appearance::Hidden)
            ModelCenter::sharedCenter().refreshList.execute();
    };
    submit(change.onError(Alert::reporter(failureTitle)).onError(check), check);
}

void SettingsVC::logout() {
    Alert::confirm("是否登出当前账号？", {}, "取消", "是的").subscribe(bag(), [this] {
        // The login may have expired under this screen. The request outlives it.
        if (const Ref<User> user = ModelCenter::sharedCenter().loginUser())
            MeetingEnds::shared()
                .tryOnceMore()
                .flatMap([logout = user->logout()] { return logout; })
                .onSuccessOrEmpty([user] { forgetLogin(user); })
                .start({}, Alert::reporter("退出失败"));
        popSelf();
    });
}

} // namespace mirovo
