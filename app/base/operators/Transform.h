#pragma once

// The operators of Signal that turn values into others. Included by Signal.h.

namespace mirovo {

template <class T>
template <class F>
Signal<detail::CallResult<F, T>> Signal<T>::map(F transform) const {
    using U = detail::CallResult<F, T>;
    return Signal<U>([source = *this, transform](const Sink<U>& sink) {
        source.feed(sink, [sink, own = transform](const T& value) mutable { sink.send(detail::call(own, value)); });
    });
}

template <class T>
template <class F>
Signal<detail::ValueOfCall<F, T>> Signal<T>::tryMap(F transform) const {
    using U = detail::ValueOfCall<F, T>;
    return Signal<U>([source = *this, transform](const Sink<U>& sink) {
        source.feed(sink, [sink, own = transform](const T& value) mutable {
            if (const Result<U> result = detail::call(own, value))
                sink.send(*result);
            else
                sink.fail(result.error());
        });
    });
}

template <class T>
template <class F>
Signal<detail::ValueOfCall<F, T>> Signal<T>::flatMap(F next) const {
    using U = detail::ValueOfCall<F, T>;
    return Signal<U>([source = *this, next](const Sink<U>& sink) {
        const auto open = std::make_shared<int>(1);
        const auto closeOne = [sink, open] {
            if (--*open == 0)
                sink.complete();
        };
        const auto startOne = [sink, open, closeOne, own = next](const T& value) mutable {
            ++*open;
            detail::call(own, value)
                .feed(
                    sink, [sink](const U& inner) { sink.send(inner); }, closeOne);
        };
        source.feed(sink, startOne, closeOne);
    });
}

template <class T>
template <class F>
Signal<detail::ValueOfCall<F, T>> Signal<T>::switchMap(F next) const {
    using U = detail::ValueOfCall<F, T>;
    return Signal<U>::defer([source = *this, next] {
        const auto latest = std::make_shared<std::weak_ptr<typename Sink<U>::State>>();
        return source.flatMap([latest, own = next](const T& value) mutable {
            return Signal<U>([latest, inner = detail::call(own, value)](const Sink<U>& sink) {
                if (auto previous = std::exchange(*latest, sink._state).lock())
                    Sink<U>(std::move(previous)).complete();
                inner.feed(sink);
            });
        });
    });
}

template <class T>
Signal<Unit> Signal<T>::toUnit() const {
    return map([] { return Unit(); });
}

template <class T>
template <class F>
Signal<T> Signal<T>::catchError(F recover) const {
    return Signal([source = *this, recover](const Sink<T>& sink) {
        source.feed(
            sink, [sink](const T& value) { sink.send(value); }, {},
            [sink, own = recover](const Error& error) mutable { detail::call(own, error).feed(sink); });
    });
}

template <class T>
Signal<T> Signal<T>::orElse(T value) const {
    return Signal([source = *this, value = std::move(value)](const Sink<T>& sink) {
        const auto delivered = std::make_shared<bool>(false);
        const auto send = [sink, delivered](const T& own) {
            *delivered = true;
            sink.send(own);
        };
        const auto end = [sink, delivered, value] { *delivered ? sink.complete() : sink.succeed(value); };
        source.feed(sink, send, end, end);
    });
}

/// The opposite of every value.
inline Signal<bool> operator!(const Signal<bool>& signal) {
    return signal.map([](bool value) { return !value; });
}

} // namespace mirovo
