#include "app/base/Dates.h"

#include <QRegularExpression>

#include <cmath>

namespace mirovo {

QString formatDate(const QDateTime& date, const QString& pattern) {
    return date.isValid() ? date.toLocalTime().toString(pattern) : QString();
}

QDateTime parseDate(const QString& text, const QString& pattern) {
    return QDateTime::fromString(text, pattern);
}

QDateTime dateFromSeconds(Number seconds) {
    constexpr double Farthest = 1e11;
    const double distance = std::abs(seconds.toDouble());
    if (!seconds.isSet() || distance > Farthest * 1000)
        return {};
    return QDateTime::fromMSecsSinceEpoch(std::llround(seconds.toDouble() * (distance > Farthest ? 1 : 1000)));
}

Number secondsOf(const QDateTime& date) {
    return date.isValid() ? Number(double(date.toMSecsSinceEpoch()) / 1000) : Number();
}

QDateTime dateFromJsonText(const QString& text) {
    // One expression for the three patterns: a page has hundreds of dates, and Qt's own parser is slow.
    static const QRegularExpression form(R"(^(\d{4})-(\d\d?)-(\d\d?)(?: (\d\d?):(\d\d?)(?::(\d\d?))?)?\z)");
    const QRegularExpressionMatch match = form.match(text);
    if (!match.hasMatch()) {
        const Number seconds = Number::parse(text);
        return seconds.isSet() ? dateFromSeconds(seconds.toInt64()) : QDateTime();
    }
    const auto part = [&](int index) { return match.capturedView(index).toInt(); };
    const QDate day(part(1), part(2), part(3));
    const QTime time(part(4), part(5), part(6));
    return day.isValid() && time.isValid() ? QDateTime(day, time) : QDateTime();
}

QString jsonTextFromDate(const QDateTime& date) {
    return formatDate(date, "yyyy-MM-dd HH:mm");
}

} // namespace mirovo
