#include "app/shell/text/DateUtil.h"

#include "app/base/Dates.h"
#include "app/data/ServiceClock.h"

namespace mirovo {

namespace {

constexpr qint64 Minute = 60;
constexpr qint64 Hour = 60 * Minute;
constexpr qint64 Day = 24 * Hour;
constexpr qint64 Month = 30 * Day;

} // namespace

double DateUtil::timeIntervalFromDate(const QDateTime& date) {
    return timeIntervalFrom(ServiceClock::now(), date);
}

double DateUtil::timeIntervalFrom(const QDateTime& from, const QDateTime& to) {
    return double(to.msecsTo(from)) / 1000;
}

QString DateUtil::descriptionWithTimeInterval(double seconds) {
    constexpr std::pair<qint64, const char*> Units[] = {
        {Month, "月前"}, {Day, "天前"}, {Hour, "小时前"}, {Minute, "分钟前"}};
    for (const auto& [length, name] : Units)
        if (seconds >= double(length))
            return QString::number(qint64(seconds) / length) + name;
    return "刚刚";
}

QString DateUtil::descriptionFromDate(const QDateTime& date) {
    return descriptionWithTimeInterval(timeIntervalFromDate(date));
}

QString DateUtil::descriptionFrom(const QDateTime& from, const QDateTime& to) {
    return descriptionWithTimeInterval(timeIntervalFrom(from, to));
}

QString DateUtil::weekFromDate(const QDateTime& date) {
    static const QStringList names{"星期一", "星期二", "星期三", "星期四", "星期五", "星期六", "星期天"};
    return names.value(date.toLocalTime().date().dayOfWeek() - Qt::Monday);
}

QString DateUtil::stringWithDate(const QDateTime& date, const QString& format) {
    return formatDate(date, format);
}

QString DateUtil::stringWithMinutes(qint64 minutes) {
    return minutes >= 60 ? QString::number(minutes / 60) + "小时" : QString::number(minutes % 60) + "分钟";
}

QString DateUtil::stringWithSeconds(qint64 seconds) {
    return QString::asprintf("%02lld:%02lld:%02lld", seconds / Hour, seconds % Hour / Minute, seconds % Minute);
}

} // namespace mirovo
