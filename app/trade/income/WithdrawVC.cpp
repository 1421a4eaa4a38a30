#include "app/trade/income/WithdrawVC.h"

#include "app/base/Settings.h"
#include "app/data/Order.h"
#include "app/shell/account/RegisterAndForgotVM.h"
#include "app/shell/platform/WeChatClass.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/text/Wording.h"

namespace mirovo {

MIROVO_REGISTER(WithdrawVC);

WithdrawVC::WithdrawVC(Number balance) : _balance(balance) {
    action("touchAll:", [this] { _amountField->setText(moneyText(_balance)); });
    action("touchSetPassword:", [this] {
        if (requireLogin(*this))
            open(*this, route::IdentityCheck{CaptchaType::SetPayPassword});
    });
    action("touchWithdraw:", &WithdrawVC::withdraw);
}

void WithdrawVC::viewDidLoad() {
    const ModelCenter& center = ModelCenter::sharedCenter();
    _balanceLabel->setText(QString("可提现余额%1元").arg(moneyText(_balance)));
    _passwordField->setLengthLimit(RegisterAndForgotVM::PayPasswordLength);
    if (center.loginUser())
        _nameField->setText(center.loginUser()->name());
    center.followLoginUser(&User::havePaypassword).subscribe(bag(), [this](const Number& hasOne) {
        _passwordField->setVisible(hasOne.toBool());
        _setPasswordBtn->setHidden(hasOne.toBool());
    });
    // The balance and the name aren't the next user's.
    leaveWithUser(*this);
}

// Setting the password leaves the user's record as it was.
void WithdrawVC::viewWillAppear() {
    if (const Ref<User>& user = ModelCenter::sharedCenter().loginUser(); user && !user->havePaypassword().toBool())
        user->myInfo().subscribe(bag());
}

QString WithdrawVC::whatIsWrong() const {
    const double amount = _amountField->amount().toDouble();
    if (amount <= 0)
        return "请输入提现金额";
    if (amount > _balance.toDouble())
        return "提现金额不能超过余额";
    if (_nameField->text().trimmed().isEmpty())
        return "请填写真实姓名";
    if (_passwordField->isHidden())
        return "请先设置提现密码";
    return _passwordField->text().size() == RegisterAndForgotVM::PayPasswordLength ? QString() : "请输入6位提现密码";
}

Signal<bool> WithdrawVC::bindWeChatIfNeeded() {
    return User::checkBindState().flatMap([this](const std::array<bool, 3>& bound) {
        if (bound[int(SocialType::WeChat)])
            return Signal<bool>::just(true);
        return WeChatClass::shared()
            .sendAuth(WeChatClass::UserInfoScope, "234", Settings::value(Settings::WeChatAppId), *this)
            .flatMap([](const QJsonObject& user) {
                return User::bindTheThirdWithType(SocialType::WeChat, user["openid"].toString());
            });
    });
}

void WithdrawVC::withdraw() {
    // First, since without a login the form doesn't know of the withdrawal password.
    if (!requireLogin(*this))
        return;
    if (const QString reason = whatIsWrong(); !reason.isEmpty())
        return Alert::show("温馨提示", reason, "好的");
    // The money may have gone out though no answer came, and a second try would send it again.
    const Signal<bool> payOut =
        User::applyCash(_amountField->amount(), int(PayType::WeChat), _passwordField->text(), _nameField->text(),
                        _accountField->text())
            .catchError([](const Error& error) {
                return error.hasUnknownOutcome() ? Signal<bool>::just(false) : Signal<bool>::fail(error);
            });
    // Only the binding: what becomes of a pay-out under way is told also when the login expires meanwhile.
    const auto binding = ModelCenter::sharedCenter().whileLoginLasts(bindWeChatIfNeeded());
    const auto withdrawing = binding.flatMap([payOut] { return payOut; });
    submit(withdrawing.onError(Alert::reporter("提现失败")), [this](bool isConfirmed) {
        ModelCenter::sharedCenter().refreshList.execute();
        popSelf();
        if (isConfirmed)
            Alert::show("提现申请已提交", "款项将转入您绑定的微信", "好的");
        else
            Alert::show("提现结果未知", "请求任务超时，请先查看收入记录", "好的");
    });
}

} // namespace mirovo
