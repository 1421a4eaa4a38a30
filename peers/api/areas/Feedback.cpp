#include "peers/api/areas/Areas.h"

namespace peers {
namespace {

/// Nobody reads these here, so nothing is kept beyond the record of requests.
QJsonObject accept(Call& call) {
    require(!call.optionalText("content").trimmed().isEmpty(), "内容不能为空");
    return {};
}

template <auto table>
QJsonObject report(Call& call) {
    call.record(call.store.*table);
    return accept(call);
}

} // namespace

Endpoints feedbackEndpoints() {
    return {
        {Method::Post, "api/feedback/create", Access::Member, accept},
        {Method::Post, "api/user/report", Access::Member, report<&Store::users>},
        {Method::Post, "api/topic/report", Access::Member, report<&Store::topics>},
        {Method::Post, "api/activity/report", Access::Member, report<&Store::activities>},
    };
}

} // namespace peers
