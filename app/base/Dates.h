#pragma once

#include "app/base/Number.h"

#include <QDateTime>

// A missing date is an invalid QDateTime. Texts are in the device's time zone and the Gregorian calendar.

namespace mirovo {

/// By a pattern of yyyy, MM, dd, HH, mm and ss; the null text for a missing date.
QString formatDate(const QDateTime& date, const QString& pattern);
/// The whole text must match the pattern.
QDateTime parseDate(const QString& text, const QString& pattern);

/// Seconds since 1970, kept to the millisecond, or milliseconds when they would lie beyond the year 5000; missing when
/// they are, or lie beyond that too.
QDateTime dateFromSeconds(Number seconds);
/// Missing for a missing date.
Number secondsOf(const QDateTime& date);

/// A date as the service writes it: "yyyy-MM-dd", with " HH:mm" or " HH:mm:ss", or whole seconds since 1970.
QDateTime dateFromJsonText(const QString& text);
QString jsonTextFromDate(const QDateTime& date);

} // namespace mirovo
