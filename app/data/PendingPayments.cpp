#include "app/data/PendingPayments.h"

#include "app/base/UserDefaults.h"
#include "app/data/User.h"

#include <QJsonDocument>

namespace mirovo {

namespace {

constexpr auto PaymentsKey = "pendingPayments";
/// After which nobody looks for a payment any more.
constexpr auto LongestMemory = 24h;

QString keyOf(const QString& goodsId) {
    const Ref<User>& user = ModelCenter::sharedCenter().loginUser();
    return (user ? user->userId() : QString()) + ' ' + goodsId;
}

qint64 secondsNow() {
    return MainQueue::now().toSecsSinceEpoch();
}

bool isIn(std::chrono::seconds span, qint64 time) {
    return time + span.count() > secondsNow();
}

} // namespace

PendingPayments& PendingPayments::shared() {
    // Never destroyed, like the ModelCenter.
    static auto* payments = new PendingPayments;
    return *payments;
}

PendingPayments::PendingPayments() {
    const QByteArray stored = UserDefaults::value(PaymentsKey).toString().toUtf8();
    const QJsonObject payments = QJsonDocument::fromJson(stored).object();
    for (const QString& key : payments.keys()) {
        const QJsonValue payment = payments[key];
        _payments[key] = {.orderId = payment["order"].toString(),
                          .unanswered = payment["unanswered"].toInt(),
                          .handedOverAt = payment["handedOverAt"].toInteger(),
                          .paidAt = payment["paidAt"].toInteger()};
    }
    ModelCenter::sharedCenter().weChatPaySuccessSignal.subscribe(_bag, [this](const WeChatPayResponse& response) {
        if (const QString key = endNewest(response.errCode == WeChatPayResponse::Paid); !key.isNull())
            _answers.send({key, response});
    });
}

void PendingPayments::save() {
    std::erase_if(_payments, [](const auto& entry) {
        const Payment& payment = entry.second;
        return (payment.unanswered == 0 && payment.paidAt == 0) || !isIn(LongestMemory, payment.handedOverAt);
    });
    QJsonObject payments;
    for (const auto& [key, payment] : _payments)
        payments[key] = QJsonObject{{"order", payment.orderId},
                                    {"unanswered", payment.unanswered},
                                    {"handedOverAt", payment.handedOverAt},
                                    {"paidAt", payment.paidAt}};
    UserDefaults::setValue(PaymentsKey, QString(QJsonDocument(payments).toJson(QJsonDocument::Compact)));
}

PendingPayments::State PendingPayments::stateOf(const QString& goodsId) const {
    const auto found = _payments.find(keyOf(goodsId));
    if (found == _payments.end())
        return State::None;
    return isIn(TimeToPay, found->second.paidAt) ? State::Paid : State::Unanswered;
}

bool PendingPayments::isMeetingOnItsWay(std::chrono::seconds span) const {
    return std::ranges::any_of(_payments, [span, meetings = keyOf(timeSlot({}))](const auto& entry) {
        return entry.first.startsWith(meetings) && isIn(span, entry.second.paidAt);
    });
}

void PendingPayments::handOver(const QString& goodsId, const QString& orderId) {
    _newest = keyOf(goodsId);
    Payment& payment = _payments[_newest];
    payment.orderId = orderId;
    ++payment.unanswered;
    payment.handedOverAt = secondsNow();
    save();
}

QString PendingPayments::endNewest(bool isPaid) {
    // The service may have listed the meeting before WeChat's answer came.
    if (const auto found = _payments.find(_newest); found != _payments.end()) {
        --found->second.unanswered;
        if (isPaid)
            found->second.paidAt = secondsNow();
        save();
    }
    return std::exchange(_newest, {});
}

Signal<WeChatPayResponse> PendingPayments::answersFor(const QString& goodsId) const {
    // A visitor signs in only when they pay.
    return _answers.filter([goodsId](const auto& answer) { return answer.first == keyOf(goodsId); })
        .map([](const auto& answer) { return answer.second; });
}

void PendingPayments::settle(const QString& orderId) {
    const auto found = std::ranges::find(_payments, orderId, [](const auto& entry) { return entry.second.orderId; });
    if (orderId.isEmpty() || found == _payments.end())
        return;
    const QString key = found->first;
    _payments.erase(found);
    save();
    _answers.send({key, {WeChatPayResponse::Paid}});
}

} // namespace mirovo
