#pragma once

#include "app/data/BookContent.h"
#include "app/data/Page.h"
#include "app/data/Topic.h"

namespace mirovo {

enum class MessageType {
    Bought = 1,
    Reminder = 2,
    ChatOpened = 3,
    Announcement = 4,
    Requested = 5,
    RequestAccepted = 6,
    RequestRefused = 7,
    RequestUnanswered = 8,
    RequestUnpaid = 9,
    RequestReminder = 10,
    HostApproved = 11,
};

/// One notice of the service to the user.
class Message : public Model {
public:
    Property<QString> messageId; ///< Also answers and pays a booking request.
    Property<QString> userId;
    Property<QDateTime> createTime;
    Property<Ref<Topic>> topic;
    Property<QString> tipStr;
    Property<Number> messageType;   ///< A `MessageType`, or one that the app doesn't show.
    Property<Number> messageStatus; ///< Of a booking request: 0 open, 1 accepted, else refused.
    Property<Ref<BookContent>> bookContent;

    using Listing = std::pair<Refs<Message>, Ref<Page>>;
    static Signal<Listing> messageListWithPageNum(int pageNum);

    Fields fields() const override;
};

} // namespace mirovo
