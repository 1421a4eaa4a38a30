#include "peers/api/areas/Areas.h"

namespace peers {
namespace {

QJsonObject create(Call& call) {
    const QString name = call.text("name").trimmed();
    require(!call.store.tags.first([&](const Tag& tag) { return tag.userId == call.myId() && tag.name == name; }),
            "标签已存在");
    return {{"tag", call.view.tag(call.store.tags.add({0, call.myId(), name}))}};
}

QJsonObject erase(Call& call) {
    call.store.tags.remove(call.own(call.store.tags).id);
    return {};
}

QJsonObject mine(Call& call) {
    return call.list(call.store.tags.where(is(&Tag::userId, call.myId())), &View::tag);
}

QJsonObject recommended(Call& call) {
    return call.list(call.store.tags.where(is(&Tag::userId, 0)), &View::tag);
}

} // namespace

Endpoints tagEndpoints() {
    return {
        {Method::Post, "api/tag/create", Access::Member, create},
        {Method::Post, "api/tag/delete", Access::Member, erase},
        {Method::Get, "api/tag/my", Access::Member, mine},
        {Method::Get, "api/tag/recommend", Access::Open, recommended},
    };
}

} // namespace peers
