#include "peers/api/areas/Areas.h"

namespace peers {
namespace {

struct Kind {
    Table<CareerEntry> Store::*table;
    std::vector<const char*> keys;
};

const Kind Educations{&Store::educations, {"school", "departments", "record", "time"}};
const Kind Jobs{&Store::jobs, {"company", "position", "time"}};

QMap<QString, QString> fields(Call& call, const Kind& kind) {
    QMap<QString, QString> given;
    for (const char* key : kind.keys)
        given.insert(key, call.text(key));
    return given;
}

template <const Kind& kind>
QJsonObject create(Call& call) {
    const Time now = call.store.now;
    return call.view.careerEntry((call.store.*kind.table).add({0, call.myId(), fields(call, kind), now, now}));
}

template <const Kind& kind>
QJsonObject update(Call& call) {
    CareerEntry& entry = call.own(call.store.*kind.table);
    entry.fields = fields(call, kind);
    entry.updatedAt = call.store.now;
    return call.view.careerEntry(entry);
}

template <const Kind& kind>
QJsonObject erase(Call& call) {
    Table<CareerEntry>& table = call.store.*kind.table;
    table.remove(call.own(table).id);
    return {};
}

} // namespace

Endpoints careerEndpoints() {
    return {
        {Method::Post, "api/education/create", Access::Member, create<Educations>},
        {Method::Post, "api/education/update", Access::Member, update<Educations>},
        {Method::Post, "api/education/delete", Access::Member, erase<Educations>},
        {Method::Post, "api/job/create", Access::Member, create<Jobs>},
        {Method::Post, "api/job/update", Access::Member, update<Jobs>},
        {Method::Post, "api/job/delete", Access::Member, erase<Jobs>},
    };
}

} // namespace peers
