#pragma once

#include "app/base/Model.h"

namespace mirovo {

/// One row of the meetings that a user is to attend or to host.
class Purchase : public Model {
public:
    Property<QString> purchaseTopicId;
    Property<QString> sellerId;
    Property<QString> timeId;
    Property<QString> orderId;
    Property<QString> title;
    Property<QString> sellerName;
    Property<QString> aboutMe;    ///< The host's identity line.
    Property<QString> photoUrl;   ///< The host's avatar.
    Property<QDateTime> time;     ///< The meeting's start.
    Property<Number> talkTime;    ///< Minutes.
    Property<Number> roomQty;     ///< Places.
    Property<Number> topicStatus; ///< 1 about to start, 2 running, 3 waiting, 4 to be paid.
    Property<Number> isCancel;
    Property<Number> type;

    Fields fields() const override;
};

} // namespace mirovo
