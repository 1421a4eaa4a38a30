#pragma once

#include "app/base/Number.h"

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
/// An untouched field has a null text, which a request would take for a missing one.
QString notNull(const QString& text);

} // namespace mirovo
