#pragma once

#include "app/base/MainQueue.h"
#include "app/data/ModelCenter.h"

#include <map>

namespace mirovo {

/// What was handed to WeChat and not cancelled there. WeChat may tell the service of a payment later than the phone,
/// and until then the service offers the same place again to the user who has just paid for it. So payments are kept
/// here for each user, beyond their screen and the program's end, until the service lists the meeting. Main thread
/// only.
class PendingPayments {
public:
    enum class State { None, Unanswered, Paid };

    /// How long an order waits for its payment.
    static constexpr std::chrono::seconds TimeToPay = 15min;

    // What is paid for is known by these.
    static QString timeSlot(const QString& scheduleId) { return "time " + scheduleId; }
    static QString activity(const QString& activityId) { return "activity " + activityId; }

    static PendingPayments& shared();

    /// What has become of the logged-in user's payments. What the service still offers when an order's time is up is
    /// to be paid anew, since the money may have been paid back: "paid" is "unanswered" then.
    State stateOf(const QString& goodsId) const;
    /// Whether the service has yet to list a meeting for which WeChat has taken the logged-in user's money in the last
    /// `span`.
    bool isMeetingOnItsWay(std::chrono::seconds span = TimeToPay) const;

    /// WeChat doesn't say which payment it answers: its next answer is for this one.
    void handOver(const QString& goodsId, const QString& orderId);
    /// The payment that was handed over last hasn't reached WeChat.
    void takeBack() { endNewest(false); }
    /// Also "paid" when the service is the first to say so.
    Signal<WeChatPayResponse> answersFor(const QString& goodsId) const;
    /// The service lists this order as paid.
    void settle(const QString& orderId);

private:
    struct Payment {
        QString orderId;
        /// How many attempts WeChat has neither cancelled nor taken.
        int unanswered = 0;
        // Both in seconds since 1970, and 0 for never.
        qint64 handedOverAt = 0;
        qint64 paidAt = 0;
    };

    PendingPayments();
    /// Its key; null when it has ended already.
    QString endNewest(bool isPaid);
    void save();

    /// By the user and the goods.
    std::map<QString, Payment> _payments;
    /// The key of the payment that WeChat answers next.
    QString _newest;
    Subject<std::pair<QString, WeChatPayResponse>> _answers;
    DisposeBag _bag;
};

} // namespace mirovo
