#pragma once

#include "peers/api/store/Store.h"

#include <QJsonArray>
#include <QJsonObject>

#include <functional>

namespace peers {

/// An id or a time as it travels: decimal text, and null for none.
QJsonValue decimal(qint64 value);
double yuan(Fen amount);
/// Both sets of keys; `more` wins.
QJsonObject operator+(QJsonObject object, const QJsonObject& more);

/// The forms in which the records that several areas show travel, as one caller may see them.
class View {
public:
    /// `viewer` is null for a visitor.
    View(Store& store, QString baseUrl, const User* viewer)
        : store(store), _baseUrl(std::move(baseUrl)), _viewer(viewer) {}

    Store& store;

    /// Empty for no path.
    QString url(const QString& path) const { return path.isEmpty() ? path : _baseUrl + path; }
    QString shareUrl(const QString& kind, Id id) const;

    /// As a row or inside another record.
    QJsonObject user(const User& user) const;
    /// The public page.
    QJsonObject profile(const User& user) const;
    /// With what only its owner may know.
    QJsonObject account(const User& user) const;
    QJsonObject careerEntry(const CareerEntry& entry) const;
    QJsonObject tag(const Tag& tag) const;
    QJsonObject attachment(const Attachment& attachment) const;

    /// As a row, with its next slot under "time".
    QJsonObject topic(const Topic& topic) const;
    /// With all its slots and photos.
    QJsonObject topicDetail(const Topic& topic) const;
    /// The slot's topic, with the start, length and places of that meeting.
    QJsonObject meeting(const Slot& slot) const;
    QJsonObject slot(const Slot& slot) const;
    QJsonObject order(const Order& order) const;
    QJsonObject evaluation(const Comment& comment) const;

    /// `show` is a method of this class, or a function of the view and a record.
    template <class Record, class Show>
    QJsonArray array(const std::vector<Record*>& records, Show show) const {
        QJsonArray shown;
        for (const Record* record : records)
            shown.append(std::invoke(show, *this, *record));
        return shown;
    }

private:
    QJsonObject bareTopic(const Topic& topic) const;

    QString _baseUrl;
    const User* _viewer;
};

} // namespace peers
