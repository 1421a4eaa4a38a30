#pragma once

#include "peers/api/store/Table.h"

#include <QMap>

#include <optional>
#include <set>

namespace peers {

using Seconds = qint64;
using Time = qint64; ///< Seconds since 1970; 0 is never.
using Fen = qint64;  ///< A hundredth of a yuan.

inline constexpr Seconds Minute = 60;
inline constexpr Seconds Hour = 60 * Minute;
inline constexpr Seconds Day = 24 * Hour;
inline constexpr Fen Yuan = 100;

enum class HostState { None = 0, Approved = 1, UnderReview = 2 };
enum class Social { WeChat = 0, QQ = 1, Weibo = 2 };

struct User {
    Id id = 0;
    QString telephone{};
    QString password{};
    QString payPassword{};
    QString realTimePassword{};
    QString nickName{};
    QString name{};
    std::optional<int> sex{};
    Id cityId = 0;
    Id industryId = 0;
    QString identity{};
    QString aboutMe{};
    QString avatar{}; ///< Like every picture, a path below the base URL.
    HostState hostState = HostState::None;
    Time appliedAt = 0;
    Time approvedAt = 0;
    Time createdAt = 0;
    Time lastLoginAt = 0;
    std::set<QString> tokens{};
    std::map<Social, QString> openIds{};
    std::set<Id> followedUsers{};
    std::set<Id> followedTopics{};
    QString phoneChangeHash{}; ///< Proof of the first step of a phone change.
    QString payPasswordCode{}; ///< The SMS code with which the check before a new withdrawal password was passed.

    bool isHost() const { return hostState == HostState::Approved; }
    QString shownName() const { return name.isEmpty() ? nickName : name; }
    QString issueToken();
};

/// A school or a job.
struct CareerEntry {
    Id id = 0;
    Id userId = 0;
    QMap<QString, QString> fields{}; ///< By their names on the wire.
    Time createdAt = 0;
    Time updatedAt = 0;
};

struct Tag {
    Id id = 0;
    Id userId = 0; ///< 0 for the recommended ones.
    QString name{};
};

enum class UploadType { TopicPhoto = 0, Avatar = 1, CardFront = 2, CardBack = 3, Portrait = 4 };

struct Attachment {
    Id id = 0;
    Id userId = 0;
    UploadType type = UploadType::TopicPhoto;
    QString path{};
    QString name{};
};

struct Topic {
    Id id = 0;
    Id userId = 0;
    QString title{};
    QString content{};
    std::vector<Id> photos{};
    bool draft = false;
    bool deleted = false; ///< Old orders and comments still name it.
    Time createdAt = 0;
    Time updatedAt = 0;

    bool isPublic() const { return !draft && !deleted; }
};

struct Slot {
    Id id = 0;
    Id topicId = 0;
    Id hostId = 0;
    Time start = 0;
    int minutes = 0;
    int places = 0;
    Fen price = 0;
    Id reservedFor = 0; ///< The guest at whose request it was made; nobody else sees it.
    Time createdAt = 0;
    Time updatedAt = 0;
    bool deleted = false;
    bool reminded = false;
    bool ended = false;

    QString conference{};
    QString roomPassword{};
    Time resumedAt = 0;
    Time pausedAt = 0;
    Seconds pausedBefore = 0; ///< In the pauses that are over.
    Seconds served = 0;

    Time end() const { return start + minutes * Minute; }
};

enum class OrderState { Unpaid, Booked, Met, Evaluated, Cancelled, Refunding, Refunded };

struct Order {
    Id id = 0;
    Id slotId = 0;
    Id buyerId = 0;
    QString number{};
    Fen total = 0;
    OrderState state = OrderState::Unpaid;
    Time createdAt = 0;
    Time cancelledAt = 0;

    bool isCancelled() const { return state >= OrderState::Cancelled; }
    bool isPaid() const { return state != OrderState::Unpaid && !isCancelled(); }
    bool hasMet() const { return state == OrderState::Met || state == OrderState::Evaluated; }
};

enum class Answer { None = 0, Accepted = 1, Refused = 2, Withdrawn = 3 };

/// A guest's request for a meeting at a time of their own choosing.
struct Booking {
    Id id = 0;
    Id topicId = 0;
    Id buyerId = 0;
    Time start = 0;
    int minutes = 0;
    Fen price = 0;
    QString remarks{};
    Answer answer = Answer::None;
    Id slotId = 0; ///< Made when the host accepts.
};

enum class NoticeType {
    Bought = 1,
    Reminder = 2,
    RoomOpened = 3,
    Announcement = 4,
    Requested = 5,
    Accepted = 6,
    Refused = 7,
    RequestLapsed = 8,
    AcceptanceLapsed = 9,
    BookingReminder = 10,
    HostApproved = 11,
};

struct Notice {
    Id id = 0;
    Id userId = 0;
    NoticeType type = NoticeType::Announcement;
    QString tip{};
    Id otherId = 0; ///< The other party.
    Id slotId = 0;
    Id bookingId = 0;
    Time createdAt = 0;
    bool read = false;
    bool seenAmongMeetings = false; ///< Its owner has looked at their meetings since it came.
};

struct Comment {
    Id id = 0;
    Id orderId = 0;
    int stars = 0;
    QString content{};
    Time createdAt = 0;
};

enum class Flow { Income = 1, Withdrawal = 2, Payment = 3, Refund = 4 };

struct MoneyRecord {
    Id id = 0;
    Id userId = 0;
    Flow flow = Flow::Income;
    Fen amount = 0; ///< Negative when it leaves the user.
    QString note{};
    Id otherId = 0;
    Time createdAt = 0;
};

struct Activity {
    Id id = 0;
    Id userId = 0;
    QString title{};
    QString content{};
    QString reward{};
    Fen price = 0;
    Time start = 0;
    Time end = 0;
    int fewest = 0;
    int most = 0;
    int winners = 0;
    std::set<Id> participants{};
};

/// A payment whose request has been handed out, for an order or else for a place in an activity.
struct Prepayment {
    Id payerId = 0;
    Fen amount = 0;
    Id orderId = 0;
    Id activityId = 0;
};

/// A province or city; an industry class or one of its industries.
struct Category {
    Id id = 0;
    Id parentId = 0;
    QString name{};
    QString icon{};
};

enum class BannerType { Activity = 1, Topic = 2, User = 3, Page = 4 };

struct Banner {
    Id id = 0;
    QString title{};
    QString picture{};
    BannerType type = BannerType::Page;
    QString link{}; ///< An id, or for a page its path.
};

struct Article {
    QString title;
    std::vector<std::pair<QString, QString>> sections; ///< Heading and text.
};

struct File {
    QByteArray type;
    QByteArray data;
};

struct Sms {
    QString telephone{};
    QString code{};
    QString purpose{};
    Time sentAt = 0;
};

} // namespace peers
