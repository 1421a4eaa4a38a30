#include "app/data/api/LastPage.h"

#include "app/base/Mapper.h"

#include <QHash>

namespace mirovo::api {

namespace {

/// All ids in a record, by which it is known again when its counters have moved on.
QString idsIn(const QJsonObject& record) {
    QString ids;
    for (auto member = record.begin(); member != record.end(); ++member) {
        if (member->isObject())
            ids += idsIn(member->toObject());
        else if (member.key().endsWith("id"))
            ids += textOf(*member) + ' ';
    }
    return ids;
}

} // namespace

QJsonValue withoutRepeatedPage(const QJsonValue& payload, const QString& list, int number) {
    /// The last record of the newest page of each list.
    static QHash<QString, QString> ends;
    const QJsonArray rows = listOf(payload["list"]).value_or(QJsonArray());
    const QString end = idsIn(rows.at(rows.size() - 1).toObject());
    const bool isSame = std::exchange(ends[list], end) == end;
    const int pageCount = numberOf(payload["page"]["pageCount"]).toInt();
    if (!isSame || pageCount <= 0 || number <= pageCount)
        return payload;
    QJsonObject rest = payload.toObject();
    rest["list"] = QJsonArray();
    return rest;
}

} // namespace mirovo::api
