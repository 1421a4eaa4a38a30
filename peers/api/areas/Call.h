#pragma once

#include "peers/api/Request.h"
#include "peers/api/areas/View.h"

namespace peers {

/// Ends a call with a text for the user.
struct Refusal {
    QString tips;
};

inline void require(bool condition, const char* tips) {
    if (!condition)
        throw Refusal{tips};
}

/// One request in the hands of its endpoint. Whatever is asked of it and is missing, malformed or somebody else's
/// throws a `Refusal`.
class Call {
public:
    static constexpr int PageSize = 10;
    static constexpr int LongestMeeting = 24 * 60; ///< Minutes.

    Call(Store& store, const Request& request, User* caller, const QString& baseUrl);

    Store& store;
    const Request& request;
    const View view;

    /// Only for endpoints with `Access::Member`.
    User& me() const { return *_caller; }
    /// 0 for a visitor.
    Id myId() const { return _caller ? _caller->id : 0; }

    bool has(const QString& key) const { return _arguments.contains(key); }
    QString optionalText(const QString& key) const { return _arguments[key]; }
    /// Not blank.
    QString text(const QString& key) const;
    double number(const QString& key, double least, double most) const;
    int integer(const QString& key, int least, int most) const;
    /// Seconds since 1970, fractions dropped.
    Time time(const QString& key) const;
    Fen amount(const QString& key) const;

    template <class Record>
    Record& record(Table<Record>& table, const QString& key = "id") const {
        Record* found = table.find(toId(text(key)));
        if constexpr (requires { found->deleted; })
            found = found && found->deleted ? nullptr : found;
        require(found, "内容不存在或已被删除");
        return *found;
    }

    template <class Record>
    Record& own(Table<Record>& table, const QString& key = "id", Id Record::*owner = &Record::userId) const {
        Record& found = record(table, key);
        require(found.*owner == myId(), "您没有权限进行此操作");
        return found;
    }

    /// A published topic, or a draft of the caller's.
    Topic& visibleTopic(const QString& key = "id") const;
    /// The order under "id", in which the caller is the guest or the host.
    Order& myOrder() const;

    /// All the records under "list", each shown as for `View::array`.
    template <class Record, class Show>
    QJsonObject list(const std::vector<Record*>& records, Show show) const {
        return {{"list", view.array(records, show)}};
    }

    /// The page that the request asks for under "list", and where it stands under "page".
    template <class Record, class Show>
    QJsonObject page(const std::vector<Record*>& records, Show show) const {
        const Window window = windowOn(int(records.size()));
        const std::vector<Record*> shown(records.begin() + window.begin, records.begin() + window.end);
        return {{"list", view.array(shown, show)}, {"page", window.json}};
    }

    /// Checks "code" against the last SMS to that phone, sent for `purpose` (any, when empty).
    void checkCode(const QString& telephone, const QString& purpose = {}) const;

private:
    struct Window {
        int begin;
        int end;
        QJsonObject json;
    };
    Window windowOn(int count) const;

    const QMap<QString, QString>& _arguments;
    User* _caller;
};

} // namespace peers
