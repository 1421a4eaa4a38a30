#pragma once

#include "app/base/Model.h"

namespace mirovo {

enum class MeetingState { Coming = 1, Running = 2, Waiting = 3, Payable = 4 };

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
    Property<Number> topicStatus; ///< See `state`.
    Property<Number> isCancel;
    Property<Number> type;

    MeetingState state() const { return MeetingState(topicStatus().toInt()); }

    Fields fields() const override;
};

} // namespace mirovo
