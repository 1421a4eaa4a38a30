#pragma once

namespace rtc {

/// The process's one T, made on first use and never destroyed: threads and static destructors may still reach for it
/// while the process exits.
template <class T>
T& immortal() {
    static T* const object = new T();
    return *object;
}

} // namespace rtc
