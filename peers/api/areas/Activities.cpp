#include "peers/api/areas/Areas.h"

#include <random>

namespace peers {
namespace {

std::vector<User*> participantsOf(Call& call, const Activity& activity) {
    return call.store.users.newest([&](const User& user) { return activity.participants.contains(user.id); });
}

QJsonObject summary(const Activity& activity) {
    return {{"id", decimal(activity.id)},
            {"user_counts", int(activity.participants.size())},
            {"end_time", decimal(activity.end)}};
}

QJsonObject detail(Call& call) {
    const Activity& activity = call.record(call.store.activities);
    const User& host = call.store.users.at(activity.userId);
    return summary(activity) + QJsonObject{{"user_id", decimal(host.id)},
                                           {"user_name", host.shownName()},
                                           {"upfile", call.view.url(host.avatar)},
                                           {"about_me", host.identity},
                                           {"title", activity.title},
                                           {"content", activity.content},
                                           {"reward", activity.reward},
                                           {"share_url", call.view.shareUrl("activity", activity.id)},
                                           {"min", activity.fewest},
                                           {"max", activity.most},
                                           {"win_number", activity.winners},
                                           {"start_time", decimal(activity.start)},
                                           {"lottery_time", decimal(activity.end)},
                                           {"price", yuan(activity.price)},
                                           {"status", int(call.store.now >= activity.end)},
                                           {"type", 1},
                                           {"is_join", int(activity.participants.contains(call.myId()))}};
}

QJsonObject participants(Call& call) {
    return call.page(participantsOf(call, call.record(call.store.activities)), &View::user);
}

QJsonObject result(Call& call) {
    const Activity& activity = call.record(call.store.activities);
    std::vector<User*> winners;
    // Seeded by the activity, so that the draw is the same whenever it is asked for.
    if (call.store.now >= activity.end)
        std::ranges::sample(participantsOf(call, activity), std::back_inserter(winners), activity.winners,
                            std::mt19937(activity.id));
    const auto showWinner = [](const View&, const User& user) {
        return QString("%1 %2****%3").arg(user.nickName, user.telephone.left(3), user.telephone.right(4));
    };
    return summary(activity) + QJsonObject{{"wins", call.view.array(winners, showWinner)}};
}

} // namespace

Endpoints activityEndpoints() {
    return {
        {Method::Get, "api/activity/view", Access::Visitor, detail},
        {Method::Get, "api/activity/users", Access::Visitor, participants},
        {Method::Get, "api/activity/result", Access::Visitor, result},
    };
}

} // namespace peers
