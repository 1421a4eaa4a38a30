#pragma once

#include "app/base/Signal.h"

namespace mirovo {

/// A signal that its holder sends into. A value reaches those who are subscribed at that moment, at once and in the
/// order in which they subscribed; nothing is replayed and it never ends. Within a delivery one may send, subscribe,
/// dispose, or destroy the subject.
template <class T = Unit>
class Subject : public Signal<T> {
public:
    Subject() : Subject(std::make_shared<Sinks>()) {}
    Subject(const Subject&) = delete;
    Subject& operator=(const Subject&) = delete;

    void send(T value = {}) const {
        for (const Sink<T>& sink : Sinks(*_sinks))
            sink.send(value);
    }

private:
    using Sinks = std::vector<Sink<T>>;

    explicit Subject(const std::shared_ptr<Sinks>& sinks)
        : Signal<T>([weak = std::weak_ptr(sinks)](const Sink<T>& sink) {
              if (const auto present = weak.lock()) {
                  std::erase_if(*present, [](const Sink<T>& each) { return each.isClosed(); });
                  present->push_back(sink);
              }
          }),
          _sinks(sinks) {}

    std::shared_ptr<Sinks> _sinks;
};

} // namespace mirovo
