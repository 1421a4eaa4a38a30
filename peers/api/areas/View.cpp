#include "peers/api/areas/View.h"

#include "peers/api/store/Lifecycle.h"

#include <cmath>

namespace peers {
namespace {

template <class Records>
int count(const Records& records) {
    return int(records.size());
}

QString nameIn(Table<Category>& table, Id id) {
    return id ? table.at(id).name : QString();
}

double averageStars(const std::vector<Comment*>& comments) {
    double sum = 0;
    for (const Comment* comment : comments)
        sum += comment->stars;
    return comments.empty() ? 0 : std::round(10 * sum / count(comments)) / 10;
}

int statusOf(const Order& order) {
    switch (order.state) {
    case OrderState::Booked:
        return 0;
    case OrderState::Met:
        return 1;
    case OrderState::Evaluated:
        return 2;
    case OrderState::Unpaid:
        return 4;
    default:
        return 3;
    }
}

} // namespace

QJsonValue decimal(qint64 value) {
    return value ? QJsonValue(QString::number(value)) : QJsonValue();
}

double yuan(Fen amount) {
    return double(amount) / Yuan;
}

QJsonObject operator+(QJsonObject object, const QJsonObject& more) {
    for (auto entry = more.begin(); entry != more.end(); ++entry)
        object.insert(entry.key(), entry.value());
    return object;
}

QString View::shareUrl(const QString& kind, Id id) const {
    return url(QString("weixin/%1/view?id=%2").arg(kind).arg(id));
}

QJsonObject View::user(const User& user) const {
    const Id classId = store.classOf(user);
    const auto tookPart = [&](const Order& order) {
        return order.hasMet() && (order.buyerId == user.id || store.slotOf(order).hostId == user.id);
    };
    return {{"id", decimal(user.id)},
            {"user_id", decimal(user.id)},
            {"orlith_id", decimal(user.id)},
            {"nick_name", user.nickName},
            {"name", user.shownName()},
            {"upfile", url(user.avatar)},
            {"sex", user.sex ? QJsonValue(*user.sex) : QJsonValue()},
            {"city_id", decimal(user.cityId)},
            {"city", nameIn(store.regions, user.cityId)},
            {"industry_id", decimal(user.industryId)},
            {"industry", nameIn(store.industries, user.industryId)},
            {"class_id", decimal(classId)},
            {"class_name", nameIn(store.industries, classId)},
            {"id_auth", user.identity},
            {"about_me", user.aboutMe},
            {"intro", user.identity},
            {"sign", user.aboutMe},
            {"user_type", int(user.hostState != HostState::None)},
            {"sell_status", int(user.hostState)},
            {"if_focus", int(_viewer && _viewer->followedUsers.contains(user.id))},
            {"fans_count", count(store.fansOf(user))},
            {"order_count", store.orders.count(tookPart)},
            {"share_url", shareUrl("user", user.id)}};
}

QJsonObject View::profile(const User& user) const {
    const auto jobs = store.jobs.where(is(&CareerEntry::userId, user.id));
    const int topics = count(store.publicTopics(user.id));
    return this->user(user) +
           QJsonObject{{"position", jobs.empty() ? QString() : jobs.back()->fields.value("position")},
                       {"focus_count", count(user.followedUsers)},
                       {"topic_count", topics},
                       {"share_count", topics},
                       {"topic_user_count", count(user.followedTopics)},
                       {"comment_count", count(store.commentsBy(user))},
                       {"received_comment_count", count(store.commentsAbout(user))},
                       {"tags", array(store.tags.where(is(&Tag::userId, user.id)), &View::tag)},
                       {"jobs", array(jobs, &View::careerEntry)},
                       {"edus", array(store.educations.where(is(&CareerEntry::userId, user.id)), &View::careerEntry)}};
}

QJsonObject View::account(const User& user) const {
    // What they find under their own orders; others see how many people they have met.
    const auto isListed = [&](const Order& order) {
        return order.state != OrderState::Unpaid && (order.buyerId == user.id || store.slotOf(order).hostId == user.id);
    };
    return profile(user) + QJsonObject{{"telephone", user.telephone},
                                       {"name", user.name},
                                       {"order_count", store.orders.count(isListed)},
                                       {"orlith_pd", user.realTimePassword},
                                       {"have_pay_password", int(!user.payPassword.isEmpty())},
                                       {"income_count", yuan(store.balance(user))},
                                       {"status", 0},
                                       {"sell_apply_time", decimal(user.appliedAt)},
                                       {"sell_approve_time", decimal(user.approvedAt)},
                                       {"last_login_time", decimal(user.lastLoginAt)},
                                       {"create_time", decimal(user.createdAt)}};
}

QJsonObject View::careerEntry(const CareerEntry& entry) const {
    QJsonObject shown{{"id", decimal(entry.id)},
                      {"user_id", decimal(entry.userId)},
                      {"create_time", decimal(entry.createdAt)},
                      {"update_time", decimal(entry.updatedAt)}};
    for (const auto& [key, value] : entry.fields.asKeyValueRange())
        shown.insert(key, value);
    return shown;
}

QJsonObject View::tag(const Tag& tag) const {
    return {{"id", decimal(tag.id)}, {"name", tag.name}};
}

QJsonObject View::attachment(const Attachment& attachment) const {
    return {{"id", decimal(attachment.id)},
            {"type", int(attachment.type)},
            {"upfile", url(attachment.path)},
            {"name", attachment.name}};
}

QJsonObject View::bareTopic(const Topic& topic) const {
    const auto comments = store.commentsOn(topic);
    return {{"id", decimal(topic.id)},
            {"topic_id", decimal(topic.id)},
            {"user_id", decimal(topic.userId)},
            {"title", topic.title},
            {"content", topic.content},
            {"status", topic.draft ? 2 : 0},
            {"create_time", decimal(topic.createdAt)},
            {"update_time", decimal(topic.updatedAt)},
            {"share_url", shareUrl("topic", topic.id)},
            {"upfile", topic.photos.empty() ? QString() : url(store.attachments.at(topic.photos.front()).path)},
            {"avg_star", averageStars(comments)},
            {"comment_count", count(comments)},
            {"topicUser_count", count(store.followersOf(topic))},
            {"order_count", count(store.guestsMet(topic))},
            {"is_focus", int(_viewer && _viewer->followedTopics.contains(topic.id))},
            {"user", user(store.users.at(topic.userId))}};
}

QJsonObject View::topic(const Topic& topic) const {
    const auto offered = store.slotsOnOffer(topic.id);
    if (offered.empty())
        return bareTopic(topic);
    const Slot& next = *offered.front();
    return meeting(next) + QJsonObject{{"time", slot(next)}, {"amount", yuan(next.price)}};
}

QJsonObject View::topicDetail(const Topic& topic) const {
    QJsonArray photos;
    for (const Id id : topic.photos)
        photos.append(attachment(store.attachments.at(id)));
    return this->topic(topic) +
           QJsonObject{{"times", array(store.slotsOnOffer(topic.id), &View::slot)}, {"upfiles", photos}};
}

QJsonObject View::meeting(const Slot& slot) const {
    return bareTopic(store.topics.at(slot.topicId)) +
           QJsonObject{{"time", decimal(slot.start)}, {"length", slot.minutes}, {"number", slot.places}};
}

QJsonObject View::slot(const Slot& slot) const {
    return {{"id", decimal(slot.id)},
            {"user_id", decimal(slot.hostId)},
            {"topic_id", decimal(slot.topicId)},
            {"number", slot.places},
            {"order_count", count(store.paidOrders(slot))},
            {"time", decimal(slot.start)},
            {"length", slot.minutes},
            {"price", yuan(slot.price)},
            {"create_time", decimal(slot.createdAt)},
            {"update_time", decimal(slot.updatedAt)},
            {"is_buy", int(_viewer && store.isPaidBy(slot, _viewer->id))},
            {"status", int(slot.ended)},
            {"start_time", decimal(slot.resumedAt)},
            {"pause_time", decimal(slot.pausedAt)},
            {"request_time", decimal(store.now)},
            {"video_length", slot.served},
            {"pause_length", slot.pausedAt ? std::max<Seconds>(store.now - slot.pausedAt, 0) : 0}};
}

QJsonObject View::order(const Order& order) const {
    const Slot& slot = store.slotOf(order);
    const User& buyer = store.users.at(order.buyerId);
    return {{"id", decimal(order.id)},
            {"order_no", order.number},
            {"time_id", decimal(slot.id)},
            {"time_time", decimal(slot.start)},
            {"topic_id", decimal(slot.topicId)},
            {"topic_title", store.topics.at(slot.topicId).title},
            {"create_time", decimal(order.createdAt)},
            {"total", yuan(order.total)},
            {"status", statusOf(order)},
            {"type", int(slot.reservedFor != 0)},
            {"residue", order.state == OrderState::Unpaid ? order.createdAt + TimeToPay - store.now : 0},
            {"is_cancel", int(store.mayCancel(order))},
            {"user", user(buyer)},
            {"buyer_nick_name", buyer.nickName},
            {"seller_id", decimal(slot.hostId)},
            {"seller_name", store.users.at(slot.hostId).shownName()}};
}

QJsonObject View::evaluation(const Comment& comment) const {
    const Order& order = store.orders.at(comment.orderId);
    const Slot& slot = store.slotOf(order);
    return {{"id", decimal(comment.id)},
            {"user_id", decimal(order.buyerId)},
            {"seller_id", decimal(slot.hostId)},
            {"topic_id", decimal(slot.topicId)},
            {"order_no", order.number},
            {"content", comment.content},
            {"star", comment.stars},
            {"topic", meeting(slot) + QJsonObject{{"time", this->slot(slot)}}},
            {"user", user(store.users.at(order.buyerId))},
            {"create_time", decimal(comment.createdAt)},
            {"update_time", decimal(comment.createdAt)}};
}

} // namespace peers
