#include "peers/api/areas/Areas.h"

namespace peers {
namespace {

/// Provinces and industry classes only group; a user chooses one of their members.
Id chosenFrom(Call& call, Table<Category>& table, const QString& key) {
    const Category& category = call.record(table, key);
    require(category.parentId != 0, "请选择具体的城市或行业");
    return category.id;
}

/// A copy of the caller with the fields that the form carries.
User edited(Call& call) {
    User user = call.me();
    for (const auto& [key, field] : {std::pair{"nick_name", &User::nickName}, std::pair{"about_me", &User::aboutMe},
                                     std::pair{"id_auth", &User::identity}})
        if (call.has(key))
            user.*field = call.text(key);
    if (call.has("sex"))
        user.sex = call.integer("sex", 0, 1);
    if (call.has("city_id"))
        user.cityId = chosenFrom(call, call.store.regions, "city_id");
    if (call.has("industry_id"))
        user.industryId = chosenFrom(call, call.store.industries, "industry_id");
    return user;
}

QJsonObject account(Call& call) {
    return call.view.account(call.me());
}

QJsonObject profile(Call& call) {
    return call.view.profile(call.record(call.store.users));
}

QJsonObject edit(Call& call) {
    call.me() = edited(call);
    return account(call);
}

QJsonObject applyAsHost(Call& call) {
    User user = edited(call);
    user.name = call.text("name");
    require(user.sex && user.cityId && user.industryId && !user.identity.isEmpty() && !user.aboutMe.isEmpty(),
            "请填写完整的申请资料");
    if (!user.isHost()) {
        user.hostState = HostState::UnderReview;
        user.appliedAt = call.store.now;
    }
    call.me() = user;
    return account(call);
}

} // namespace

Endpoints profileEndpoints() {
    return {
        {Method::Get, "api/user/my", Access::Member, account},
        {Method::Get, "api/user/user_info", Access::Member, account},
        {Method::Get, "api/user/view", Access::Visitor, profile},
        {Method::Post, "api/user/perfect", Access::Member, edit},
        {Method::Post, "api/user/updateseller", Access::Member, applyAsHost},
    };
}

} // namespace peers
