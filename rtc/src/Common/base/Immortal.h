#pragma once

namespace Common {

/// The process's one T. It is made on first use and never destroyed, because static objects and detached threads use
/// it before main() and after it.
template <class T>
T& immortal() {
    static T* const instance = new T;
    return *instance;
}

} // namespace Common
