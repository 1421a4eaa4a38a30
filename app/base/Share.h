#pragma once

#include "app/base/Signal.h"

namespace mirovo {

namespace detail {

/// Passes the events of one run of a signal on to many subscribers.
template <class T>
struct Fanout {
    std::vector<Sink<T>> sinks;
    std::vector<T> kept;
    std::optional<Error> error;
    bool ended = false;

    void join(const Sink<T>& sink) {
        for (std::size_t i = 0; i < kept.size(); ++i)
            sink.send(T(kept[i]));
        std::erase_if(sinks, [](const Sink<T>& each) { return each.isClosed(); });
        ended ? finish(sink) : sinks.push_back(sink);
    }
    void send(const T& value) const {
        for (const Sink<T>& sink : std::vector(sinks))
            sink.send(value);
    }
    void end(std::optional<Error> failure) {
        ended = true;
        error = std::move(failure);
        for (const Sink<T>& sink : std::exchange(sinks, {}))
            finish(sink);
    }
    void finish(const Sink<T>& sink) const { error ? sink.fail(*error) : sink.complete(); }

    /// `source` with its events passed on to the subscribers of `fanout`.
    static Signal<T> tap(const std::shared_ptr<Fanout>& fanout, const Signal<T>& source) {
        return source.onValue([fanout](const T& value) { fanout->send(value); })
            .onError([fanout](const Error& failure) { fanout->end(failure); })
            .onSuccessOrEmpty([fanout] { fanout->end({}); });
    }
};

} // namespace detail

/// Runs `source` now, once, for as long as `owner` lives, and replays that run to every subscriber of the result.
template <class T>
Signal<T> replay(Owner owner, const Signal<T>& source) {
    const auto fanout = std::make_shared<detail::Fanout<T>>();
    const auto keep = [fanout](const T& value) { fanout->kept.push_back(value); };
    detail::Fanout<T>::tap(fanout, source.onValue(keep)).subscribe(owner);
    return Signal<T>([fanout](const Sink<T>& sink) { fanout->join(sink); });
}

/// One run of `source` for all who are subscribed at the same time: it starts with the first and stops with the last.
template <class T>
Signal<T> share(const Signal<T>& source) {
    struct Run {
        std::shared_ptr<detail::Fanout<T>> fanout = std::make_shared<detail::Fanout<T>>();
        DisposeBag subscription;
    };
    return Signal<T>([source, current = std::make_shared<std::weak_ptr<Run>>()](const Sink<T>& sink) {
        auto run = current->lock();
        const bool isFirst = !run || run->fanout->ended;
        if (isFirst)
            *current = run = std::make_shared<Run>();
        run->fanout->join(sink);
        sink.onDispose([run] {});
        if (isFirst)
            detail::Fanout<T>::tap(run->fanout, source).subscribe(run->subscription);
    });
}

} // namespace mirovo
