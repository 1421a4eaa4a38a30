#pragma once

#include "app/base/MainQueue.h"

namespace mirovo {

/// The first value of `signal`, or `error` if there is none in time.
template <class T>
Signal<T> firstWithin(MainQueue::Duration time, const Signal<T>& signal, const Error& error) {
    return Signal<T>([time, signal, error](const Sink<T>& sink) {
        sink.keep(MainQueue::after(time, [sink, error] { sink.fail(error); }));
        signal.first().feed(sink);
    });
}

} // namespace mirovo
