#pragma once

#include <QDateTime>
#include <QString>

namespace mirovo {

/// Dates and durations as lists and timers show them. "Now" is the app's clock; intervals are seconds.
class DateUtil {
public:
    /// Positive for a past date.
    static double timeIntervalFromDate(const QDateTime& date);
    /// `from` minus `to`; 0 when one is missing.
    static double timeIntervalFrom(const QDateTime& from, const QDateTime& to);

    /// "刚刚", "5分钟前" and so on up to months of 30 days. What lies in the future is "刚刚".
    static QString descriptionWithTimeInterval(double seconds);
    static QString descriptionFromDate(const QDateTime& date);
    static QString descriptionFrom(const QDateTime& from, const QDateTime& to);

    /// Both are empty for a missing date.
    static QString weekFromDate(const QDateTime& date);
    static QString stringWithDate(const QDateTime& date, const QString& format);

    /// "45分钟", or whole hours: 90 is "1小时".
    static QString stringWithMinutes(qint64 minutes);
    /// "01:02:05".
    static QString stringWithSeconds(qint64 seconds);
};

} // namespace mirovo
