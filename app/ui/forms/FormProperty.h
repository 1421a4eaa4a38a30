#pragma once

#include <QColor>
#include <QImage>
#include <QVariant>

#include <type_traits>

namespace mirovo {

/// A property that a form gives to a widget and that Qt doesn't know (a dynamic property in Designer).
class FormProperty {
public:
    FormProperty(QByteArray name, QVariant value) : _name(std::move(name)), _value(std::move(value)) {}

    bool is(const char* name) const { return _name == name; }

    /// Hands the value to `setter` when this is the property called `name`, and tells whether it is.
    template <class Widget, class Owner, class Value>
    bool set(const char* name, Widget* widget, void (Owner::*setter)(Value)) const {
        if (is(name))
            (widget->*setter)(as<std::decay_t<Value>>());
        return is(name);
    }

    template <class Value>
    Value as() const {
        if constexpr (std::is_same_v<Value, QColor>)
            return color();
        else if constexpr (std::is_same_v<Value, QImage>)
            return image();
        else
            return _value.value<Value>();
    }

    /// The place of the value among `choices`; a FormError when it is none of them.
    int choice(const QStringList& choices) const;

private:
    QColor color() const;
    QImage image() const;

    QByteArray _name;
    QVariant _value;
};

} // namespace mirovo
