#pragma once

#include <system_error>

namespace rtc {

/// Gives what `make` gives, or an empty value when the system has no thread for it.
template <class Make>
auto unlessOutOfThreads(Make&& make) -> decltype(make()) {
    try {
        return make();
    } catch (const std::system_error&) {
        return {};
    }
}

} // namespace rtc
