#pragma once

#include "app/base/Error.h"

#include <variant>

namespace mirovo {

/// A value, or the error that stands in its place.
template <class T>
class [[nodiscard]] Result {
public:
    using Value = T;

    Result(T value) : _outcome(std::move(value)) {}
    Result(Error error) : _outcome(std::move(error)) {}

    explicit operator bool() const { return _outcome.index() == 0; }
    const T& operator*() const { return std::get<0>(_outcome); }
    const T* operator->() const { return &**this; }
    const Error& error() const { return std::get<1>(_outcome); }
    T valueOr(T fallback) const { return *this ? **this : fallback; }

private:
    std::variant<T, Error> _outcome;
};

} // namespace mirovo
