#include "peers/api/areas/Areas.h"

namespace peers {
namespace {

QJsonObject followed(Call& call) {
    const auto isFollowed = [&](const User& user) { return call.me().followedUsers.contains(user.id); };
    return call.page(call.store.users.newest(isFollowed), &View::user);
}

QJsonObject fans(Call& call) {
    return call.page(call.store.fansOf(call.me()), &View::user);
}

QJsonObject follow(Call& call) {
    const User& user = call.record(call.store.users);
    require(user.id != call.myId(), "不能关注自己");
    call.me().followedUsers.insert(user.id);
    return {};
}

QJsonObject unfollow(Call& call) {
    call.me().followedUsers.erase(call.record(call.store.users).id);
    return {};
}

} // namespace

Endpoints fansEndpoints() {
    return {
        {Method::Get, "api/fans/focus", Access::Member, followed},
        {Method::Get, "api/fans/my", Access::Member, fans},
        {Method::Post, "api/fans/focus_user", Access::Member, follow},
        {Method::Post, "api/fans/delete_user", Access::Member, unfollow},
    };
}

} // namespace peers
