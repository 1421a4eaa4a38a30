#include "peers/api/store/Store.h"

#include <QRandomGenerator>

namespace peers {

QString randomHex(int bytes) {
    QByteArray data(bytes, 0);
    std::ranges::generate(data, [] { return char(QRandomGenerator::system()->generate()); });
    return data.toHex();
}

QString randomDigits(int count) {
    QString digits(count, '0');
    std::ranges::generate(digits, [] { return QChar('0' + QRandomGenerator::system()->bounded(10)); });
    return digits;
}

QString User::issueToken() {
    // Base64's awkward characters are always there, so a client that fails to encode them fails every time.
    return *tokens.insert(randomHex(8) + '+' + randomHex(4) + '/' + randomHex(4) + '=').first;
}

std::vector<Order*> Store::placesTaken(const Slot& slot) {
    return orders.where([&](const Order& order) { return order.slotId == slot.id && !order.isCancelled(); });
}

std::vector<Order*> Store::paidOrders(const Slot& slot) {
    return orders.where([&](const Order& order) { return order.slotId == slot.id && order.isPaid(); });
}

Order* Store::placeOf(const Slot& slot, Id userId) {
    const auto taken = placesTaken(slot);
    const auto found = std::ranges::find(taken, userId, &Order::buyerId);
    return found == taken.end() ? nullptr : *found;
}

bool Store::isPaidBy(const Slot& slot, Id userId) {
    const Order* order = placeOf(slot, userId);
    return order && order->isPaid();
}

bool Store::mayCancel(const Order& order) {
    return order.state == OrderState::Unpaid ||
           (order.state == OrderState::Booked && now <= slotOf(order).start - Hour);
}

bool Store::isOnOffer(const Slot& slot) {
    return !slot.deleted && !slot.ended && !slot.reservedFor && slot.start > now;
}

std::vector<Slot*> Store::slotsOnOffer(Id topicId) {
    auto found =
        timeSlots.where([&](const Slot& slot) { return isOnOffer(slot) && (!topicId || slot.topicId == topicId); });
    std::ranges::stable_sort(found, {}, &Slot::start);
    return found;
}

std::vector<Topic*> Store::publicTopics(Id hostId) {
    return topics.newest([&](const Topic& topic) { return topic.userId == hostId && topic.isPublic(); });
}

std::vector<Comment*> Store::commentsOn(const Topic& topic) {
    return comments.newest([&](const Comment& comment) { return slotOf(comment).topicId == topic.id; });
}

std::vector<Comment*> Store::commentsBy(const User& guest) {
    return comments.newest([&](const Comment& comment) { return orders.at(comment.orderId).buyerId == guest.id; });
}

std::vector<Comment*> Store::commentsAbout(const User& host) {
    return comments.newest([&](const Comment& comment) { return slotOf(comment).hostId == host.id; });
}

std::vector<User*> Store::fansOf(const User& user) {
    return users.newest([&](const User& other) { return other.followedUsers.contains(user.id); });
}

std::vector<User*> Store::followersOf(const Topic& topic) {
    return users.newest([&](const User& user) { return user.followedTopics.contains(topic.id); });
}

std::vector<User*> Store::guestsMet(const Topic& topic) {
    std::set<Id> guests;
    for (const Order* order : orders.where(std::mem_fn(&Order::hasMet)))
        if (slotOf(*order).topicId == topic.id)
            guests.insert(order->buyerId);
    return users.newest([&](const User& user) { return guests.contains(user.id); });
}

Id Store::classOf(const User& user) {
    return user.industryId ? industries.at(user.industryId).parentId : 0;
}

Fen Store::balance(const User& user) {
    Fen sum = 0;
    for (const MoneyRecord* record : money.where(is(&MoneyRecord::userId, user.id)))
        if (record->flow == Flow::Income || record->flow == Flow::Withdrawal)
            sum += record->amount;
    return sum;
}

} // namespace peers
