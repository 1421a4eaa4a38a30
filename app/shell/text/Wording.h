#pragma once

#include "app/base/Number.h"

#include <QDateTime>
#include <QStringList>

namespace mirovo {

class Topic;

/// The number as the service wrote it; "0" for a missing one.
QString numberText(const Number& number);
/// "19.9元".
QString priceText(const Number& yuan);
/// "12.50".
QString moneyText(const Number& yuan);
/// A missing sex reads as female.
QString sexText(const Number& sex);
/// The title, marked where the topic is a draft.
QString listedTitle(const Topic& topic);
/// An empty part is left out together with its separator.
QString joinPresent(QStringList parts, const QString& separator);
/// The `question` and the meeting that it is about, with the guest where the user is the host. The question comes
/// first, since an alert cuts a long title off at the end.
QString questionAbout(const QString& question, const QString& title, const QDateTime& start, const QString& guest = {});
/// An untouched field has a null text, which a request would take for a missing one.
QString notNull(const QString& text);

} // namespace mirovo
