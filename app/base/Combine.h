#pragma once

#include "app/base/Signal.h"

namespace mirovo {

/// The latest value of every input, whenever one sends, once all have sent. Completes when all have; fails with the
/// first that does. Handlers may take the elements: `combineLatest(a, b).map([](int a, bool b) { ... })`.
template <class... T>
Signal<std::tuple<T...>> combineLatest(const Signal<T>&... inputs) {
    using Values = std::tuple<T...>;
    struct State {
        std::tuple<std::optional<T>...> latest;
        std::size_t open = sizeof...(T);
    };
    return Signal<Values>([inputs...](const Sink<Values>& sink) {
        const auto state = std::make_shared<State>();
        const auto sendIfWhole = [sink](const std::optional<T>&... latest) {
            if ((latest.has_value() && ...))
                sink.send(Values(*latest...));
        };
        const auto feedInto = [&]<class U>(std::optional<U>& slot, const Signal<U>& input) {
            const auto store = [state, sendIfWhole, &slot](const U& value) {
                slot = value;
                std::apply(sendIfWhole, state->latest);
            };
            input.feed(sink, store, [sink, state] {
                if (--state->open == 0)
                    sink.complete();
            });
        };
        std::apply([&](std::optional<T>&... slot) { (feedInto(slot, inputs), ...); }, state->latest);
    });
}

/// Whether the latest values of all inputs are true; silent until each has sent.
template <class... T>
Signal<bool> allOf(const Signal<T>&... inputs) {
    return combineLatest(inputs...).map([](const std::tuple<T...>& latest) {
        return std::apply([](const T&... value) { return (bool(value) && ...); }, latest);
    });
}

/// The values of all inputs as they come. Completes when all have; fails with the first that does.
template <class T>
Signal<T> merge(std::vector<Signal<T>> inputs) {
    const Signal<Signal<T>> each([inputs = std::move(inputs)](const Sink<Signal<T>>& sink) {
        for (const Signal<T>& input : inputs)
            sink.send(input);
        sink.complete();
    });
    return each.flatMap([](const Signal<T>& input) { return input; });
}

template <class T, class... More>
Signal<T> merge(const Signal<T>& first, const More&... more) {
    return merge(std::vector<Signal<T>>{first, more...});
}

} // namespace mirovo
