#include "app/data/ModelCenter.h"
#include "app/data/User.h"
#include "app/shell/text/StringUtil.h"
#include "app/ui/Screen.h"

namespace mirovo {

namespace {

/// The third tab of an app without a personal centre (`MineVC`): who is signed in, and the ways to sign-in and
/// settings.
class AccountVC : public ViewController {
public:
    AccountVC() {
        action("touchLogin", [this] { ModelCenter::sharedCenter().needLoginSignal.send(this); });
        action("touchSettings", [this] { push(loadScreen("SettingsVC")); });
    }

private:
    void viewDidLoad() override {
        const ModelCenter& center = ModelCenter::sharedCenter();
        center.followLoginUser().subscribe(bag(), [this](const Ref<User>& user) {
            _visitorView->setHidden(user != nullptr);
            _memberView->setVisible(user != nullptr);
        });
        center.followLoginUser(&User::nickName).subscribe(bag(), [this](const QString& name) {
            _nameLabel->setText(name);
        });
        center.followLoginUser(&User::telephone).subscribe(bag(), [this](const QString& phone) {
            _phoneLabel->setText(StringUtil::phoneConvert(phone));
        });
        center.followLoginUser(&User::avatar).distinct().subscribe(bag(), [this](const QString& url) {
            _avatarImage->setImageWithUrl(url, "item_avatar_default");
        });
    }

    Outlet<View> _visitorView{this, "visitorView"};
    Outlet<View> _memberView{this, "memberView"};
    Outlet<ImageView> _avatarImage{this, "avatarImage"};
    Outlet<Label> _nameLabel{this, "nameLabel"};
    Outlet<Label> _phoneLabel{this, "phoneLabel"};
};

MIROVO_REGISTER(AccountVC);

} // namespace

} // namespace mirovo
