#pragma once

#include <QDateTime>

namespace mirovo {

/// What the time is for the service, whose records bear dates. A phone's own date may be wrong.
class ServiceClock {
public:
    /// The phone's date, corrected if it was a minute or more off at the service's last answer.
    static QDateTime now();
    /// Takes the date of an answer that has just come to a request of `sent`, by the phone's date. One without a date
    /// changes nothing, and neither does one that took more than a minute: the phone may have slept meanwhile.
    static void follow(const QDateTime& date, const QDateTime& sent);
};

} // namespace mirovo
