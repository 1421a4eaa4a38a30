#pragma once

#include "peers/api/store/Records.h"

#include <QStringList>

namespace peers {

/// All that the service knows, and the questions that several areas ask of it.
struct Store {
    Time now = 0; ///< The moment of the request being served.

    Table<User> users{101};
    Table<CareerEntry> educations;
    Table<CareerEntry> jobs;
    Table<Tag> tags;
    Table<Attachment> attachments{501};
    Table<Topic> topics{201};
    Table<Slot> timeSlots{301};
    Table<Order> orders{1001};
    Table<Booking> bookings;
    Table<Notice> notices{2001};
    Table<Comment> comments;
    Table<MoneyRecord> money;
    Table<Activity> activities{401};
    Table<Category> regions;
    Table<Category> industries;
    Table<Banner> banners;
    QStringList hotWords;
    QMap<QString, Article> articles;       ///< By path.
    QMap<QString, File> files;             ///< By path.
    QMap<QString, Sms> codes;              ///< The valid one of each phone.
    QMap<QString, Prepayment> prepayments; ///< By their ids.
    std::vector<Sms> outbox;

    Slot& slotOf(const Order& order) { return timeSlots.at(order.slotId); }
    Slot& slotOf(const Comment& comment) { return slotOf(orders.at(comment.orderId)); }
    Id hostOf(const Booking& booking) { return topics.at(booking.topicId).userId; }

    /// The orders that take a place: paid ones, and those that may still be paid.
    std::vector<Order*> placesTaken(const Slot& slot);
    std::vector<Order*> paidOrders(const Slot& slot);
    /// The order with which that user takes a place, if any.
    Order* placeOf(const Slot& slot, Id userId);
    bool isPaidBy(const Slot& slot, Id userId);
    /// An unpaid order may be cancelled at any time, a paid one until an hour before its meeting.
    bool mayCancel(const Order& order);
    /// Whether the public is offered that slot.
    bool isOnOffer(const Slot& slot);
    /// The slots on offer, soonest first: of one topic, or of all for 0.
    std::vector<Slot*> slotsOnOffer(Id topicId = 0);

    /// These are newest first.
    std::vector<Topic*> publicTopics(Id hostId);
    std::vector<Comment*> commentsOn(const Topic& topic);
    std::vector<Comment*> commentsBy(const User& guest);
    std::vector<Comment*> commentsAbout(const User& host);
    std::vector<User*> fansOf(const User& user);
    std::vector<User*> followersOf(const Topic& topic);
    std::vector<User*> guestsMet(const Topic& topic);

    /// The id of the class to which the user's industry belongs, or 0.
    Id classOf(const User& user);
    /// What a host has earned and not withdrawn.
    Fen balance(const User& user);
};

QString randomHex(int bytes);
QString randomDigits(int count);

} // namespace peers
