#pragma once

#include "app/base/Disposable.h"

namespace mirovo {

/// Something that the app expects of its surroundings. `Service` itself does what is right on a machine that lacks the
/// thing; a real one, or a test's, derives from it and is installed. Main thread only.
template <class Service>
class Replaceable {
public:
    Replaceable(const Replaceable&) = delete;
    Replaceable& operator=(const Replaceable&) = delete;
    virtual ~Replaceable() = default;

    static Service& shared() {
        static Service absent;
        return _installed ? *_installed : absent;
    }

    /// `service` is the shared one until the result is disposed.
    static Disposable install(Service& service) {
        _installed = &service;
        return Disposable([&service] {
            if (_installed == &service)
                _installed = nullptr;
        });
    }

protected:
    Replaceable() = default;

private:
    static inline Service* _installed = nullptr;
};

} // namespace mirovo
