#include "peers/api/areas/Areas.h"
#include "peers/api/store/Lifecycle.h"

namespace peers {
namespace {

constexpr int PayPasswordLength = 6;

/// The check before a new withdrawal password: an SMS code and one of the passwords.
QJsonObject proveIdentity(Call& call, const QString& password, const QString& key) {
    call.checkCode(call.me().telephone, "pay_password");
    require(password == call.text(key), "密码错误");
    call.me().payPasswordCode = call.text("code");
    return {};
}

QJsonObject proveByLoginPassword(Call& call) {
    return proveIdentity(call, call.me().password, "password");
}

QJsonObject proveByPayPassword(Call& call) {
    return proveIdentity(call, call.me().payPassword, "pay_password");
}

QJsonObject setPayPassword(Call& call) {
    User& me = call.me();
    call.checkCode(me.telephone, "pay_password");
    require(me.payPasswordCode == call.text("code"), "请先验证身份");
    const QString password = call.text("pay_password");
    require(password.size() == PayPasswordLength, "提现密码须为6位");
    require(password == call.text("rep_pay_password"), "两次输入的密码不一致");
    me.payPassword = password;
    me.payPasswordCode.clear();
    call.store.codes.remove(me.telephone);
    return {};
}

QJsonObject withdraw(Call& call) {
    const Fen amount = call.amount("money");
    const QString note =
        QString("提现到%1（%2）").arg(call.text("pay_type") == "1" ? "支付宝" : "微信", call.text("true_name"));
    require(!call.me().payPassword.isEmpty(), "请先设置提现密码");
    require(call.me().payPassword == call.text("pay_password"), "提现密码错误");
    require(amount > 0, "提现金额不正确");
    require(amount <= call.store.balance(call.me()), "余额不足");
    recordMoney(call.store, {0, call.myId(), Flow::Withdrawal, -amount, note, call.myId()});
    return {};
}

QJsonObject income(Call& call) {
    return {{"balance", yuan(call.store.balance(call.me()))}};
}

QJsonObject showRecord(const View& view, const MoneyRecord& record) {
    const User& other = view.store.users.at(record.otherId);
    return {{"id", decimal(record.id)},
            {"type", int(record.flow)},
            {"money", yuan(record.amount)},
            {"note", record.note},
            {"nick_name", other.nickName},
            {"upfile", view.url(other.avatar)},
            {"create_time", decimal(record.createdAt)}};
}

QJsonObject records(Call& call) {
    return call.page(call.store.money.newest(is(&MoneyRecord::userId, call.myId())), showRecord);
}

} // namespace

Endpoints moneyEndpoints() {
    return {
        {Method::Post, "api/user/pay_password", Access::Member, proveByLoginPassword},
        {Method::Post, "api/user/update_pay_password", Access::Member, proveByPayPassword},
        {Method::Post, "api/user/set_pay_password", Access::Member, setPayPassword},
        {Method::Post, "api/user/withdraw", Access::Member, withdraw},
        {Method::Get, "api/user/income", Access::Member, income},
        {Method::Get, "api/money/index", Access::Member, records},
    };
}

} // namespace peers
