#pragma once

#include <mutex>

namespace qivmme {

/// A value that can only be reached with its lock held.
template <class T>
class Guarded {
public:
    /// Holds the lock while it lives; as a temporary, to the end of the statement.
    class Access {
    public:
        T* operator->() const { return &_value; }
        T& operator*() const { return _value; }

    private:
        friend Guarded;
        Access(std::mutex& mutex, T& value) : _lock(mutex), _value(value) {}

        const std::lock_guard<std::mutex> _lock;
        T& _value;
    };

    Access lock() { return {_mutex, _value}; }

private:
    std::mutex _mutex;
    T _value{};
};

} // namespace qivmme
