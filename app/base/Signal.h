#pragma once

#include "app/base/Result.h"
#include "app/base/Sink.h"

#include <optional>

namespace mirovo {

/// A cold stream of values: each subscription runs the work once and gets values, then an error or the completion.
/// Main thread only. Every function given to it may take the value, the elements of a pair or tuple, or nothing.
///
/// A call that meets an expired login completes without a value, so `subscribe` has no handler for the completion:
/// success is a value. To act at the end, say which end is meant: `onSuccess`, `onEmpty`, `onError` or `finally`.
template <class T>
class [[nodiscard]] Signal {
public:
    using Value = T;

    explicit Signal(std::function<void(const Sink<T>&)> work)
        : _work(std::make_shared<const std::function<void(const Sink<T>&)>>(std::move(work))) {}

    static Signal just(T value) {
        return Signal([value = std::move(value)](const Sink<T>& sink) { sink.succeed(value); });
    }
    static Signal fail(Error error) {
        return Signal([error = std::move(error)](const Sink<T>& sink) { sink.fail(error); });
    }
    static Signal empty() {
        return Signal([](const Sink<T>& sink) { sink.complete(); });
    }
    static Signal never() {
        return Signal([](const Sink<T>&) {});
    }
    /// Makes the real signal anew for each subscription.
    static Signal defer(std::function<Signal()> make) {
        return Signal([make = std::move(make)](const Sink<T>& sink) { make().feed(sink); });
    }

    /// Subscribes until the signal ends or the owner goes.
    void subscribe(Owner owner, Handler<T> onValue = {}, Handler<Error> onError = {}) const {
        const Sink<T> sink({std::move(onValue), std::move(onError), {}});
        owner.keep(Disposable(sink._state));
        run(sink);
    }
    /// Subscribes until the signal ends or the result is disposed.
    Disposable listen(Handler<T> onValue = {}, Handler<Error> onError = {}) const {
        const Sink<T> sink({std::move(onValue), std::move(onError), {}});
        run(sink);
        return Disposable(sink._state);
    }
    /// Runs to its end whoever goes meanwhile, so the handlers must own what they use.
    void start(Handler<T> onValue = {}, Handler<Error> onError = {}) const {
        run(Sink<T>({std::move(onValue), std::move(onError), {}}));
    }

    template <class F>
    Signal<detail::CallResult<F, T>> map(F transform) const;
    /// `transform` returns a `Result`, whose error fails the signal.
    template <class F>
    Signal<detail::ValueOfCall<F, T>> tryMap(F transform) const;
    /// Each value starts the signal that `next` returns; the result completes when all have.
    template <class F>
    Signal<detail::ValueOfCall<F, T>> flatMap(F next) const;
    /// As `flatMap`, but a new value ends the signal of the one before.
    template <class F>
    Signal<detail::ValueOfCall<F, T>> switchMap(F next) const;
    template <class F>
    Signal filter(F passes) const;
    Signal<Unit> toUnit() const;
    Signal take(int count) const;
    Signal first() const { return take(1); }
    Signal skip(int count) const;
    /// Completes at the first value of `trigger`.
    template <class U>
    Signal takeUntil(Signal<U> trigger) const;
    Signal startWith(T value) const;
    /// Drops values that equal the one before.
    Signal distinct() const;
    /// At an error, goes on with the signal that `recover` returns for it.
    template <class F>
    Signal catchError(F recover) const;
    /// `value` in place of an error, and of an end without a value.
    Signal orElse(T value) const;

    // Side effects; each runs before the subscriber learns of the event.
    Signal onValue(Handler<T> effect) const;
    Signal onError(Handler<Error> effect) const;
    /// At a completion that followed a value.
    Signal onSuccess(std::function<void()> effect) const;
    /// At a completion without any value.
    Signal onEmpty(std::function<void()> effect) const;
    /// At any completion.
    Signal onSuccessOrEmpty(std::function<void()> effect) const;
    /// At an error or any completion, but not at a disposal: the place to hide an overlay.
    Signal finally(std::function<void()> effect) const;

    /// Runs `effect` after the subscriber has handled each value, even if it went away in doing so.
    Signal afterValue(Handler<T> effect) const;

    /// For writing operators: subscribes for as long as `sink` is open. What is given no handler passes on to `sink`.
    template <class U>
    void feed(const Sink<U>& sink, Handler<T> onValue, std::optional<Handler<Unit>> onCompleted = {},
              std::optional<Handler<Error>> onError = {}) const {
        const Sink<T> inner({std::move(onValue),
                             onError ? std::move(*onError) : [sink](const Error& error) { sink.fail(error); },
                             onCompleted ? std::move(*onCompleted) : [sink] { sink.complete(); }});
        sink._state->tie(inner._state);
        run(inner);
    }
    void feed(const Sink<T>& sink) const { run(sink); }

private:
    void run(const Sink<T>& sink) const {
        // The work may destroy whoever holds this signal.
        if (const auto work = _work; !sink.isClosed())
            (*work)(sink);
    }
    Signal onCompletion(std::function<void(bool delivered)> effect) const;

    std::shared_ptr<const std::function<void(const Sink<T>&)>> _work;
};

} // namespace mirovo

#include "app/base/operators/Effects.h"
#include "app/base/operators/Select.h"
#include "app/base/operators/Transform.h"
