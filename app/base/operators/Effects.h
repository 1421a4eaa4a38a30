#pragma once

// The operators of Signal that act on events and pass them on unchanged. Included by Signal.h.

namespace mirovo {

template <class T>
Signal<T> Signal<T>::onValue(Handler<T> effect) const {
    return filter([effect](const T& value) {
        effect(value);
        return true;
    });
}

template <class T>
Signal<T> Signal<T>::afterValue(Handler<T> effect) const {
    return Signal([source = *this, effect](const Sink<T>& sink) {
        source.feed(sink, [sink, effect](const T& value) {
            sink.send(value);
            effect(value);
        });
    });
}

template <class T>
Signal<T> Signal<T>::onError(Handler<Error> effect) const {
    return catchError([effect](const Error& error) {
        effect(error);
        return fail(error);
    });
}

template <class T>
Signal<T> Signal<T>::onCompletion(std::function<void(bool)> effect) const {
    return Signal([source = *this, effect](const Sink<T>& sink) {
        const auto delivered = std::make_shared<bool>(false);
        const auto send = [sink, delivered](const T& value) {
            *delivered = true;
            sink.send(value);
        };
        source.feed(sink, send, [sink, delivered, effect] {
            effect(*delivered);
            sink.complete();
        });
    });
}

template <class T>
Signal<T> Signal<T>::onSuccess(std::function<void()> effect) const {
    return onCompletion([effect](bool delivered) { delivered ? effect() : void(); });
}

template <class T>
Signal<T> Signal<T>::onEmpty(std::function<void()> effect) const {
    return onCompletion([effect](bool delivered) { delivered ? void() : effect(); });
}

template <class T>
Signal<T> Signal<T>::onSuccessOrEmpty(std::function<void()> effect) const {
    return onCompletion([effect](bool) { effect(); });
}

template <class T>
Signal<T> Signal<T>::finally(std::function<void()> effect) const {
    return onError(effect).onSuccessOrEmpty(effect);
}

} // namespace mirovo
