#pragma once

#include "app/base/Disposable.h"
#include "app/base/Error.h"

#include <tuple>
#include <type_traits>
#include <utility>

namespace mirovo {

/// The value of a signal that only says "now".
struct Unit {
    bool operator==(const Unit&) const = default;
};

template <class T>
class Signal;

namespace detail {

/// Calls a handler with the value, with the elements of a pair or tuple, or with nothing: whichever it takes.
template <class F, class T>
decltype(auto) call(F& handler, const T& value) {
    if constexpr (std::is_invocable_v<F&, const T&>)
        return handler(value);
    else if constexpr (std::is_invocable_v<F&>)
        return handler();
    else
        return std::apply(handler, value);
}

template <class F, class T>
using CallResult = std::remove_cvref_t<decltype(call(std::declval<F&>(), std::declval<const T&>()))>;

template <class F, class T>
using ValueOfCall = typename CallResult<F, T>::Value;

} // namespace detail

/// As a parameter: a function of a `T`. It may also take nothing, or the elements of a pair or tuple; `{}` does
/// nothing.
template <class T>
class Handler {
public:
    Handler() = default;
    template <class F>
    requires(!std::is_same_v<F, Handler>) Handler(F function)
        : _function([function = std::move(function)](const T& value) mutable { (void)detail::call(function, value); }) {
    }

    void operator()(const T& value) const {
        if (_function)
            _function(value);
    }

private:
    std::function<void(const T&)> _function;
};

/// The sending end of one subscription. Copies are the same end; after its end or its disposal it ignores everything.
template <class T>
class Sink {
public:
    void send(const T& value) const {
        // A hold of its own keeps the handler alive when it disposes its subscription.
        if (const auto handlers = _state->handlers)
            handlers->onValue(value);
    }
    void fail(Error error) const {
        if (const auto handlers = close())
            handlers->onError(error);
    }
    void complete() const {
        if (const auto handlers = close())
            handlers->onCompleted({});
    }
    /// Sends the one value of a call, and completes.
    void succeed(const T& value) const {
        const Sink self = *this;
        self.send(value);
        self.complete();
    }

    bool isClosed() const { return _state->hasEnded(); }
    /// Runs `cleanup` when the subscription ends in any way: the place to cancel the work.
    void onDispose(std::function<void()> cleanup) const { _state->atEnd(std::move(cleanup)); }
    void keep(Disposable disposable) const {
        onDispose([kept = std::make_shared<Disposable>(std::move(disposable))] { kept->dispose(); });
    }

private:
    template <class>
    friend class Signal;

    struct Handlers {
        Handler<T> onValue;
        Handler<Error> onError;
        Handler<Unit> onCompleted;
    };
    struct State final : detail::Lifetime {
        std::shared_ptr<const Handlers> handlers;
        void releaseHandlers() override { const auto released = std::move(handlers); }
    };

    explicit Sink(std::shared_ptr<State> state) : _state(std::move(state)) {}
    explicit Sink(Handlers handlers) : _state(std::make_shared<State>()) {
        _state->handlers = std::make_shared<Handlers>(std::move(handlers));
    }

    std::shared_ptr<const Handlers> close() const {
        const auto state = _state;
        auto handlers = std::move(state->handlers);
        state->end();
        return handlers;
    }

    std::shared_ptr<State> _state;
};

} // namespace mirovo
