#include "app/shell/text/Wording.h"

#include "app/data/Topic.h"
#include "app/shell/text/DateUtil.h"

namespace mirovo {

QString numberText(const Number& number) {
    return number.isSet() ? number.toString() : "0";
}

QString priceText(const Number& yuan) {
    return numberText(yuan) + "元";
}

QString moneyText(const Number& yuan) {
    return QString::number(yuan.toDouble(), 'f', 2);
}

QString sexText(const Number& sex) {
    return sex.toBool() ? "男" : "女";
}

QString listedTitle(const Topic& topic) {
    return topic.status() == int(TopicStatus::Draft) ? "[草稿] " + topic.title() : topic.title();
}

QString joinPresent(QStringList parts, const QString& separator) {
    parts.removeAll(QString());
    return parts.join(separator);
}

QString questionAbout(const QString& question, const QString& title, const QDateTime& start, const QString& guest) {
    const QString time = DateUtil::stringWithDate(start, "MM-dd HH:mm");
    return joinPresent({question, joinPresent({time, guest}, " · "), title}, "\n");
}

QString notNull(const QString& text) {
    return text.isNull() ? QString("") : text;
}

} // namespace mirovo
