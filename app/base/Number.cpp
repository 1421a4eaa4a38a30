#include "app/base/Number.h"

#include <QLocale>

#include <algorithm>
#include <cmath>
#include <limits>

namespace mirovo {

Number::Number(double value) {
    if (std::isfinite(value))
        _value = value;
}

Number Number::parse(QStringView text) {
    bool ok = false;
    if (const qint64 integer = text.toLongLong(&ok); ok)
        return integer;
    const double real = text.toDouble(&ok);
    return ok ? real : Number();
}

qint64 Number::toInt64() const {
    if (isInteger())
        return std::get<qint64>(_value);
    using Limits = std::numeric_limits<qint64>;
    const double real = toDouble();
    return real >= double(Limits::max()) ? Limits::max() : qint64(std::max(real, double(Limits::min())));
}

int Number::toInt() const {
    return int(std::clamp<qint64>(toInt64(), std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

double Number::toDouble() const {
    if (isInteger())
        return double(std::get<qint64>(_value));
    return isSet() ? std::get<double>(_value) : 0;
}

QString Number::toString() const {
    if (isInteger())
        return QString::number(toInt64());
    return isSet() ? QString::number(toDouble(), 'f', QLocale::FloatingPointShortest) : QString();
}

bool Number::operator==(const Number& other) const {
    if (isSet() && other.isSet() && isInteger() != other.isInteger())
        return toDouble() == other.toDouble();
    return _value == other._value;
}

} // namespace mirovo
