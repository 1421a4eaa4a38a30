#include "peers/api/areas/Areas.h"

#include <QDateTime>

namespace peers {
namespace {

constexpr int Draft = 2;

/// The topic with what the form says of it. Without "upfile" it has no photos.
Topic edited(Call& call, Topic topic) {
    topic.title = call.text("title");
    topic.content = call.text("content");
    topic.draft = call.integer("status", 0, Draft) == Draft;
    topic.updatedAt = call.store.now;
    topic.photos.clear();
    for (const QString& id : call.optionalText("upfile").split(',', Qt::SkipEmptyParts)) {
        const Attachment* photo = call.store.attachments.find(toId(id));
        require(photo && photo->userId == call.myId() && photo->type == UploadType::TopicPhoto, "图片不存在");
        topic.photos.push_back(photo->id);
    }
    return topic;
}

QJsonObject create(Call& call) {
    require(call.me().isHost(), "通过审核后才能发布话题");
    return call.view.topicDetail(
        call.store.topics.add(edited(call, {.userId = call.myId(), .createdAt = call.store.now})));
}

QJsonObject update(Call& call) {
    Topic& topic = call.own(call.store.topics);
    topic = edited(call, topic);
    return call.view.topicDetail(topic);
}

QJsonObject erase(Call& call) {
    Topic& topic = call.own(call.store.topics);
    const auto itsSlots = call.store.timeSlots.where(is(&Slot::topicId, topic.id));
    for (const Slot* slot : itsSlots)
        require(slot->ended || call.store.placesTaken(*slot).empty(), "该话题还有未完成的订单，不能删除");
    for (Slot* slot : itsSlots)
        slot->deleted = true;
    topic.deleted = true;
    return {};
}

QJsonObject detail(Call& call) {
    return call.view.topicDetail(call.visibleTopic());
}

QJsonObject ownDetail(Call& call) {
    return call.view.topicDetail(call.own(call.store.topics));
}

QJsonObject recommended(Call& call) {
    return call.page(call.store.topics.newest(std::mem_fn(&Topic::isPublic)), &View::topic);
}

QJsonObject mine(Call& call) {
    const auto isMine = [&](const Topic& topic) { return topic.userId == call.myId() && !topic.deleted; };
    return call.page(call.store.topics.newest(isMine), &View::topic);
}

QJsonObject ofHost(Call& call) {
    return call.page(call.store.publicTopics(call.record(call.store.users, "seller_id").id), &View::topic);
}

QJsonObject followed(Call& call) {
    const auto isFollowed = [&](const Topic& topic) {
        return topic.isPublic() && call.me().followedTopics.contains(topic.id);
    };
    return call.page(call.store.topics.newest(isFollowed), &View::topic);
}

QJsonObject follow(Call& call) {
    call.me().followedTopics.insert(call.visibleTopic().id);
    return {};
}

QJsonObject unfollow(Call& call) {
    call.me().followedTopics.erase(toId(call.text("id")));
    return {};
}

QJsonObject followers(Call& call) {
    return call.page(call.store.followersOf(call.visibleTopic()), &View::user);
}

QJsonObject guests(Call& call) {
    return call.page(call.store.guestsMet(call.visibleTopic()), &View::user);
}

/// Here alone the time is a text that rows show as it comes.
QJsonObject showComment(const View& view, const Comment& comment) {
    return {{"id", decimal(comment.id)},
            {"star", comment.stars},
            {"content", comment.content},
            {"create_time", QDateTime::fromSecsSinceEpoch(comment.createdAt).toString("yyyy-MM-dd HH:mm")},
            {"user", view.user(view.store.users.at(view.store.orders.at(comment.orderId).buyerId))}};
}

QJsonObject comments(Call& call) {
    return call.page(call.store.commentsOn(call.visibleTopic()), showComment);
}

} // namespace

Endpoints topicEndpoints() {
    return {
        {Method::Post, "api/topic/create", Access::Member, create},
        {Method::Post, "api/topic/update", Access::Member, update},
        {Method::Post, "api/topic/delete", Access::Member, erase},
        {Method::Get, "api/topic/view", Access::Visitor, detail},
        {Method::Get, "api/topic/my_view", Access::Member, ownDetail},
        {Method::Get, "api/topic/index", Access::Open, recommended},
        {Method::Get, "api/topic/my", Access::Member, mine},
        {Method::Get, "api/topic/user_list", Access::Visitor, ofHost},
        {Method::Get, "api/topic/focus", Access::Member, followed},
        {Method::Post, "api/topic/focus_topic", Access::Member, follow},
        {Method::Post, "api/topic/delete_focus_topic", Access::Member, unfollow},
        {Method::Get, "api/topic/focus_user", Access::Visitor, followers},
        {Method::Get, "api/topic/order_user", Access::Visitor, guests},
        {Method::Get, "api/topic/comment", Access::Visitor, comments},
    };
}

} // namespace peers
