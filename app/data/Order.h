#pragma once

#include "app/data/User.h"

namespace mirovo {

enum class PayType { Alipay = 1, WeChat = 2 };

enum class OrderAction { EnterRoom = 0, Cancel = 1, None = 4 };

/// An order for a place in a meeting, or one row of the user's money flow.
class Order : public Model {
public:
    Property<QString> orderId;
    Property<QString> scheduleId;
    Property<QDateTime> scheduleTime;
    Property<QString> orderTopicId;
    Property<QDateTime> orderTime;
    Property<QString> orderNO; ///< What an evaluation refers to.
    Property<Number> price;    ///< Yuan.
    Property<Number> status;
    Property<Number> rest; ///< Seconds left to pay.
    Property<Ref<User>> purchaser;
    Property<QString> topicTitle;
    Property<QString> buyerName;
    Property<QString> sellerId;
    Property<QString> sellerName;
    Property<Number> orderType;
    Property<Number> canCancel;
    Property<Number> orderMoney; ///< This and the next three belong to the money flow.
    Property<QString> note;
    Property<QString> nickName;
    Property<QString> upfile;

    /// The money flow.
    static Signal<Refs<Order>> ordersWithPageNum(int pageNum);
    /// As guest: 0 booked, 1 to be evaluated, 2 done, 3 cancelled.
    static Signal<Refs<Order>> myOrdersWithStatus(int status, int pageNum);
    /// As host: 0 to be held, 1 done, 3 cancelled.
    static Signal<Refs<Order>> myOrdersSellerWithStatus(int status, int pageNum);
    static Signal<bool> cancelOrderWithId(const QString& orderId);
    /// The order as the service sends it; its "status" is 0 while the meeting goes on.
    static Signal<QJsonValue> getOrderStateWithId(const QString& orderId);

    static Signal<Ref<Order>> addOrderWithId(const QString& scheduleId);
    /// From the notice of an accepted booking request, and the time slot that it names.
    static Signal<Ref<Order>> bookOrderWithId(const QString& messageId, const QString& scheduleId = {});
    // These deliver the request for the payment app as it came, even one whose "retcode" tells of a failure.
    static Signal<QJsonValue> payOrderWithId(const QString& scheduleId, PayType payType);
    static Signal<QJsonValue> payActivityWithId(const QString& activityId, PayType payType);

    /// What an order's row offers now for a meeting that starts at `date`.
    static OrderAction orderTypeWithDate(const QDateTime& date);

    Fields fields() const override;
    void didMap(const QJsonObject& json) override;
};

} // namespace mirovo
