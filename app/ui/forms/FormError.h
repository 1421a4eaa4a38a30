#pragma once

#include <QString>

#include <stdexcept>

namespace mirovo {

/// A form and the code that uses it disagree. It is a programmer's mistake, and its text names both sides.
class FormError : public std::logic_error {
public:
    explicit FormError(const QString& what) : std::logic_error(what.toStdString()) {}
};

} // namespace mirovo
