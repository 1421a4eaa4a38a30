#pragma once

#include "app/base/Subject.h"

namespace mirovo {

/// A value that others can follow. Read it with `name()`, write it with `name = value`. Until somebody follows it, it
/// costs no more than the value and a pointer.
template <class T>
class Property {
public:
    using Value = T;

    Property() = default;
    Property(T value) : _value(std::move(value)) {}
    Property(const Property&) = delete;
    Property& operator=(const Property&) = delete;

    const T& operator()() const { return _value; }

    /// Every write is announced, also one of an equal value.
    void set(T value) {
        std::swap(_value, value);
        if (_link)
            _link->written.send();
    }
    void operator=(T value) { set(std::move(value)); }
    /// Changes the value in place, then announces it.
    template <class F>
    void update(F change) {
        change(_value);
        if (_link)
            _link->written.send();
    }

    /// The value at the time of subscribing, then after every write. Silent once the property is gone.
    Signal<T> signal() const { return read(true); }
    /// The value after every write.
    Signal<T> changes() const { return read(false); }

    /// Takes every value of `source` for as long as the property lives.
    void bind(const Signal<T>& source) {
        source.subscribe(link()->bindings, [this](const T& value) { set(value); });
    }

private:
    struct Link {
        Subject<> written;
        DisposeBag bindings;
    };

    const std::shared_ptr<Link>& link() const {
        if (!_link)
            _link = std::make_shared<Link>();
        return _link;
    }

    Signal<T> read(bool atOnce) const {
        return Signal<T>([this, atOnce, alive = std::weak_ptr(link())](const Sink<T>& sink) {
            // Read at delivery, so that all end up with the last value when one of them writes again.
            const auto send = [this, alive, sink] {
                if (!alive.expired())
                    sink.send(T(_value));
            };
            if (!alive.expired())
                _link->written.feed(sink, send);
            if (atOnce)
                send();
        });
    }

    T _value{};
    mutable std::shared_ptr<Link> _link;
};

/// Follows a field of whichever object `holder` points to: through a new object, through writes to the field, and as
/// the empty value while there is no object. `follow(topic->user.signal(), &User::avatar)`.
template <class Object, class T>
Signal<T> follow(const Signal<std::shared_ptr<Object>>& holder, Property<T> Object::*field) {
    return holder.switchMap([field](const std::shared_ptr<Object>& object) {
        return object ? ((*object).*field).signal() : Signal<T>::just(T());
    });
}

} // namespace mirovo
