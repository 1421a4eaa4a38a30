#pragma once

#include "Common/Handle.h"

namespace Common {

/// Points at an object without keeping it alive. The object's destructor must not end while the pointer is in use.
///
/// Unlike `Handle::ifAlive`, it may be used while the destructor runs: the count lies in a virtual base, and finding
/// that reads the very part of the object that a destructor rewrites, so its place is remembered beforehand.
template <class T>
class WeakRef {
public:
    explicit WeakRef(T& object) : _object(&object), _count(&object) {}

    /// Empty once the last handle has gone.
    Handle<T> lock() const {
        if (!_count->__tryIncRef())
            return {};
        Handle<T> held = _object;
        _count->__decRef();
        return held;
    }

private:
    T* _object;
    Shared* _count;
};

} // namespace Common
