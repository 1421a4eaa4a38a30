#include "peers/api/Manner.h"

#include <QDateTime>
#include <QJsonArray>
#include <QJsonDocument>

namespace peers {
namespace {

const QStringList SignIns{"api/user/login", "api/user/bind_user", "api/connect/login"};

/// What they have saved isn't sent back.
const QStringList Savings{"api/comment/create", "api/times/create", "api/topic/create",      "api/education/create",
                          "api/job/create",     "api/times/update", "api/topic/update",      "api/education/update",
                          "api/job/update",     "api/user/perfect", "api/user/updateseller", "api/user/register"};

/// Keys that a kind of record lacks; the first is one by which the kind is known.
const QStringList Omissions[] = {
    {"orlith_id", "user_id"},        // A person has only an "id".
    {"avg_star", "user_id"},         // A topic's host is its "user", ...
    {"video_length", "user_id"},     // ... and a time slot's that of its topic.
    {"total", "residue", "time_id"}, // An order.
};

bool isDate(const QString& key) {
    return key == "now" || key == "time" || key.endsWith("_time");
}

class Rewriting {
public:
    explicit Rewriting(Store& store) : _store(store) {}

    QJsonObject record(QJsonObject record) const {
        const bool isTopic = record.contains("avg_star");
        // All its pauses together, where the service's own answer has only the present one.
        if (record.contains("video_length"))
            record["pause_length"] =
                record["pause_length"].toInteger() + _store.timeSlots.at(toId(record["id"].toString())).pausedBefore;
        for (const QStringList& omission : Omissions)
            if (record.contains(omission.front()))
                for (const QString& key : omission.mid(1))
                    record.remove(key);
        for (auto field = record.begin(); field != record.end(); ++field)
            // Of a topic alone the API demands seconds.
            field.value() = isDate(field.key()) && !isTopic ? date(field.value()) : value(field.value());
        return record;
    }

private:
    QJsonValue value(const QJsonValue& value) const {
        if (value.isObject())
            return record(value.toObject());
        if (value.isDouble())
            return value.toVariant().toString();
        if (!value.isArray())
            return value;
        return this->list(value.toArray());
    }

    /// As after the first records were taken out, without numbering the others anew.
    QJsonValue list(const QJsonArray& elements) const {
        if (elements.isEmpty())
            return "";
        if (elements.size() == 1)
            return QJsonArray{value(elements.first())};
        QJsonObject numbered;
        for (int number = 9; const QJsonValue element : elements)
            numbered[QString::number(number++)] = value(element);
        return numbered;
    }

    QJsonValue date(const QJsonValue& value) const {
        const qint64 seconds = value.toString().toLongLong();
        return seconds ? QDateTime::fromSecsSinceEpoch(seconds).toString("yyyy-MM-dd HH:mm:ss") : this->value(value);
    }

    Store& _store;
};

QJsonObject envelopeOf(const Reply& reply) {
    return QJsonDocument::fromJson(reply.body).object();
}

} // namespace

Manner chosenManner() {
    const QString name = qEnvironmentVariable("MIROVO_API_MANNER", "own");
    if (name != "own" && name != "foreign")
        throw std::runtime_error("MIROVO_API_MANNER is neither \"own\" nor \"foreign\"");
    return name == "own" ? Manner::Own : Manner::Foreign;
}

Reply answerInForeignManner(Store& store, const Request& request, const std::function<Reply(const Request&)>& call) {
    QJsonObject envelope = envelopeOf(call(request));
    // A page past the end is the last one.
    const QJsonValue page = envelope.value("RESPONSE_INFO")["page"];
    if (const int pages = page["pageCount"].toInt(); pages > 0 && page["currentPage"].toInt() >= pages) {
        Request last = request;
        last.query["page"] = QString::number(pages);
        envelope = envelopeOf(call(last));
    }
    if (envelope["RESPONSE_STATUS"] == envelope::LoginMissing)
        envelope["RESPONSE_STATUS"] = envelope::ExpiredLogin;

    QJsonObject payload = envelope.take("RESPONSE_INFO").toObject();
    if (SignIns.contains(request.path) && !payload.isEmpty())
        payload = {{"user_id", payload["user_id"]}, {"auth_token", payload["auth_token"]}};
    if (!payload.isEmpty() && !Savings.contains(request.path))
        envelope["RESPONSE_INFO"] = payload;
    return {.body = QJsonDocument(Rewriting(store).record(envelope)).toJson(QJsonDocument::Compact)};
}

} // namespace peers
