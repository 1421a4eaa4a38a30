#include "peers/api/areas/Areas.h"

namespace peers {
namespace {

std::vector<Category*> members(Table<Category>& table, Id parentId) {
    return table.where(is(&Category::parentId, parentId));
}

QJsonObject showCity(const View&, const Category& city) {
    return {{"id", decimal(city.id)}, {"name", city.name}};
}

QJsonObject showProvince(const View& view, const Category& province) {
    return showCity(view, province) +
           QJsonObject{{"citys", view.array(members(view.store.regions, province.id), showCity)}};
}

QJsonObject showIndustry(const View& view, const Category& industry) {
    return {{"id", decimal(industry.id)}, {"name", industry.name}, {"upfile", view.url(industry.icon)}};
}

QJsonObject showClass(const View& view, const Category& group) {
    return showIndustry(view, group) +
           QJsonObject{{"list", view.array(members(view.store.industries, group.id), showIndustry)}};
}

QJsonObject showBanner(const View& view, const Banner& banner) {
    return {{"id", decimal(banner.id)},
            {"title", banner.title},
            {"upfile", view.url(banner.picture)},
            {"link", banner.type == BannerType::Page ? view.url(banner.link) : banner.link},
            {"type", int(banner.type)}};
}

QJsonObject showHost(const View& view, const User& host) {
    return {{"user", view.user(host)}, {"topic", view.topic(*view.store.publicTopics(host.id).front())}};
}

QJsonObject showHit(const View& view, const Topic& topic) {
    const QJsonObject host = view.user(view.store.users.at(topic.userId));
    QJsonObject hit{{"abount_me", host["about_me"]}, {"topic", view.topic(topic)}};
    for (const char* key : {"user_id", "upfile", "name", "class_id", "class_name"})
        hit.insert(key, host[key]);
    return hit;
}

/// A purchase, or an evaluation of it.
struct Event {
    Time time;
    const Order* order;
    const Comment* comment;
};

QJsonObject showEvent(const View& view, const Event& event) {
    QJsonObject shown{{"type", event.comment ? 2 : 1},
                      {"create_time", decimal(event.time)},
                      {"user", view.user(view.store.users.at(event.order->buyerId))},
                      {"topic", view.meeting(view.store.slotOf(*event.order))}};
    if (event.comment)
        shown.insert("comment", view.evaluation(*event.comment));
    return shown;
}

QJsonObject banners(Call& call) {
    return call.list(call.store.banners.all(), showBanner);
}

QJsonObject classes(Call& call) {
    return call.list(members(call.store.industries, 0), showIndustry);
}

QJsonObject allIndustries(Call& call) {
    return call.list(members(call.store.industries, 0), showClass);
}

QJsonObject industries(Call& call) {
    return call.list(members(call.store.industries, call.record(call.store.industries, "pid").id), showIndustry);
}

QJsonObject provinces(Call& call) {
    return call.list(members(call.store.regions, 0), showProvince);
}

QJsonObject cities(Call& call) {
    return call.list(members(call.store.regions, call.record(call.store.regions, "pid").id), showCity);
}

QJsonObject hosts(Call& call) {
    Store& store = call.store;
    const Category& asked = call.record(store.industries, "class_id");
    const auto isListed = [&](const User& user) {
        return (user.industryId == asked.id || store.classOf(user) == asked.id) && !store.publicTopics(user.id).empty();
    };
    const QJsonObject head = showClass(call.view, asked) + QJsonObject{{"current_id", asked.id}};
    return call.page(store.users.where(isListed), showHost) + QJsonObject{{"head", head}};
}

QJsonObject search(Call& call) {
    Store& store = call.store;
    const QString keyword = call.optionalText("keyword").trimmed();
    const auto mentions = [&](const QStringList& texts) { return !texts.filter(keyword, Qt::CaseInsensitive).empty(); };
    const auto isHostHit = [&](const User& user) {
        return user.isHost() &&
               mentions({user.name, user.nickName, user.identity, store.industries.at(user.industryId).name});
    };
    const auto isTopicHit = [&](const Topic& topic) {
        return topic.isPublic() && (mentions({topic.title, topic.content}) || isHostHit(store.users.at(topic.userId)));
    };
    return call.page(store.topics.newest(isTopicHit), showHit) +
           QJsonObject{{"user", call.view.array(store.users.where(isHostHit), &View::user)}};
}

QJsonObject hotWords(Call& call) {
    return {{"list", QJsonArray::fromStringList(call.store.hotWords)}};
}

QJsonObject feed(Call& call) {
    std::vector<Event> events;
    for (const Order* order : call.store.orders.where(std::mem_fn(&Order::isPaid)))
        events.push_back({order->createdAt, order, nullptr});
    for (const Comment* comment : call.store.comments.all())
        events.push_back({comment->createdAt, &call.store.orders.at(comment->orderId), comment});
    std::ranges::stable_sort(events, {}, &Event::time);
    std::vector<Event*> newest;
    std::transform(events.rbegin(), events.rend(), std::back_inserter(newest), [](Event& event) { return &event; });
    return call.page(newest, showEvent);
}

} // namespace

Endpoints siteEndpoints() {
    return {
        {Method::Get, "api/focus/index", Access::Open, banners},
        {Method::Get, "api/site/one_level", Access::Open, classes},
        {Method::Get, "api/site/allIndustry", Access::Open, allIndustries},
        {Method::Get, "api/site/industry", Access::Open, industries},
        {Method::Get, "api/site/proCity", Access::Open, provinces},
        {Method::Get, "api/site/city", Access::Open, cities},
        {Method::Get, "api/site/sellers", Access::Open, hosts},
        {Method::Get, "api/site/search", Access::Open, search},
        {Method::Get, "api/topic/hotsearch", Access::Open, hotWords},
        {Method::Get, "api/site/dynamic", Access::Open, feed},
    };
}

} // namespace peers
