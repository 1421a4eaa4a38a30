#include "app/data/PendingPayments.h"

#include "app/base/UserDefaults.h"
#include "app/data/ModelCenter.h"
#include "app/data/User.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

namespace mirovo {

namespace {

constexpr auto AttemptsKey = "pendingPayments";
/// Nobody looks for an older one any more.
constexpr int MostAttempts = 20;

QString ofLoginUser(const QString& goods) {
    const Ref<User>& user = ModelCenter::sharedCenter().loginUser();
    return (user ? user->userId() : QString()) + ' ' + goods;
}

/// The oldest first. Each has its "goods" and its "order", and once WeChat has taken the money the time "paidAt".
QJsonArray load() {
    return QJsonDocument::fromJson(UserDefaults::value(AttemptsKey).toString().toUtf8()).array();
}

void store(const QJsonArray& attempts) {
    UserDefaults::setValue(AttemptsKey, QString(QJsonDocument(attempts).toJson(QJsonDocument::Compact)));
}

bool isPaid(const QJsonValue& attempt) {
    return attempt["paidAt"].isDouble();
}

bool wasPaidIn(std::chrono::seconds span, const QJsonValue& attempt) {
    // The phone's date may have been set back meanwhile.
    const qint64 age = MainQueue::now().toSecsSinceEpoch() - attempt["paidAt"].toInteger();
    return isPaid(attempt) && std::abs(age) < span.count();
}

} // namespace

QString PendingPayments::timeSlot(const QString& scheduleId) {
    return ofLoginUser("time " + scheduleId);
}

QString PendingPayments::activity(const QString& activityId) {
    return ofLoginUser("activity " + activityId);
}

PendingPayments::State PendingPayments::stateOf(const QString& goods, const QString& orderId) {
    State state = State::None;
    for (const QJsonValue attempt : load())
        if (attempt["goods"] == goods) {
            const bool isSame = orderId.isEmpty() || attempt["order"] == orderId;
            state = std::max(state, isSame && wasPaidIn(TimeToPay, attempt) ? State::Paid : State::Unanswered);
        }
    return state;
}

bool PendingPayments::isMeetingOnItsWay(std::chrono::seconds span) {
    const QJsonArray attempts = load();
    return std::any_of(attempts.begin(), attempts.end(), [span](const QJsonValue& attempt) {
        return attempt["goods"].toString().startsWith(timeSlot({})) && wasPaidIn(span, attempt);
    });
}

void PendingPayments::handOver(const QString& goods, const QString& orderId) {
    QJsonArray attempts = load();
    attempts.append(QJsonObject{{"goods", goods}, {"order", orderId}});
    if (attempts.size() > MostAttempts)
        attempts.removeFirst();
    store(attempts);
}

void PendingPayments::answer(bool hasPaid) {
    QJsonArray attempts = load();
    if (attempts.isEmpty() || isPaid(attempts.last()))
        return;
    QJsonObject attempt = attempts.takeAt(attempts.size() - 1).toObject();
    attempt["paidAt"] = MainQueue::now().toSecsSinceEpoch();
    if (hasPaid)
        attempts.append(attempt);
    store(attempts);
}

void PendingPayments::settle(const QString& orderId) {
    const QJsonArray attempts = load();
    QJsonArray rest;
    for (const QJsonValue attempt : attempts)
        if (orderId.isEmpty() || attempt["order"] != orderId || !isPaid(attempt))
            rest.append(attempt);
    if (rest != attempts)
        store(rest);
}

} // namespace mirovo
