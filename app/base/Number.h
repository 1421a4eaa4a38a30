#pragma once

#include <QString>

#include <concepts>
#include <variant>

namespace mirovo {

/// A number from or for the service: an integer, a real, or missing. A missing one reads as 0, false and the null text.
class Number {
public:
    Number() = default;
    template <std::integral T>
    Number(T value) : _value(qint64(value)) {}
    /// Missing when `value` is not finite.
    Number(double value);

    /// The decimal number that is the whole of `text`, spaces around it aside; missing when it is none.
    static Number parse(QStringView text);

    bool isSet() const { return _value.index() != 0; }
    bool isInteger() const { return std::holds_alternative<qint64>(_value); }

    /// Cut toward zero and held within the range of the result.
    qint64 toInt64() const;
    int toInt() const;
    double toDouble() const;
    bool toBool() const { return toDouble() != 0; }
    /// The shortest decimal text that reads back as this number: "19.9", "7".
    QString toString() const;

    /// By value, so 7 equals 7.0; a missing number equals only a missing one.
    bool operator==(const Number& other) const;

private:
    std::variant<std::monostate, qint64, double> _value;
};

} // namespace mirovo
