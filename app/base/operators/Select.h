#pragma once

// The operators of Signal that choose which values pass. Included by Signal.h.

namespace mirovo {

template <class T>
template <class F>
Signal<T> Signal<T>::filter(F passes) const {
    return Signal([source = *this, passes](const Sink<T>& sink) {
        source.feed(sink, [sink, own = passes](const T& value) mutable {
            if (detail::call(own, value))
                sink.send(value);
        });
    });
}

template <class T>
Signal<T> Signal<T>::take(int count) const {
    if (count <= 0)
        return empty();
    return Signal([source = *this, count](const Sink<T>& sink) {
        source.feed(sink, [sink, left = count](const T& value) mutable {
            // Counted first: the subscriber may make the source send again.
            if (--left > 0)
                sink.send(value);
            else if (left == 0)
                sink.succeed(value);
        });
    });
}

template <class T>
Signal<T> Signal<T>::skip(int count) const {
    return filter([count]() mutable { return count <= 0 || count-- <= 0; });
}

template <class T>
template <class U>
Signal<T> Signal<T>::takeUntil(Signal<U> trigger) const {
    return Signal([source = *this, trigger](const Sink<T>& sink) {
        trigger.feed(
            sink, [sink] { sink.complete(); }, Handler<Unit>());
        source.feed(sink);
    });
}

template <class T>
Signal<T> Signal<T>::startWith(T value) const {
    return Signal([source = *this, value = std::move(value)](const Sink<T>& sink) {
        sink.send(value);
        source.feed(sink);
    });
}

template <class T>
Signal<T> Signal<T>::distinct() const {
    return filter([last = std::optional<T>()](const T& value) mutable {
        if (last && *last == value)
            return false;
        last = value;
        return true;
    });
}

} // namespace mirovo
