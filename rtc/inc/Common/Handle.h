#pragma once

#include "Common/Shared.h"
#include "Common/SpinLock.h"

#include <compare>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <type_traits>
#include <utility>

namespace Common {

[[noreturn]] void throwNullPointer(const char* file = __builtin_FILE(), int line = __builtin_LINE());

/// Owns one reference to an object that derives from Shared.
///
/// One handle may be copied, moved, assigned and reset by several threads at once. get(), `->` and `*` don't keep the
/// object alive, so a handle that another thread may change is copied first. T need only be declared, except where a
/// handle is made from a pointer or converted.
template <class T>
class Handle {
public:
    constexpr Handle() noexcept = default;
    constexpr Handle(std::nullptr_t) noexcept {}
    Handle(T* object) noexcept : Handle(Reference{object, object}) {
        if (object)
            static_cast<Shared*>(object)->__incRef();
    }
    Handle(const Handle& other) noexcept : Handle(other.share()) {}
    Handle(Handle&& other) noexcept : Handle(other.take()) {}

    template <class U>
    requires(!std::is_same_v<U, T> && std::is_convertible_v<U*, T*>) Handle(Handle<U> other)
    noexcept : Handle(other.template handOver<T>(other.get())) {}

    ~Handle() {
        if (Shared* counted = toShared(_counted.load(std::memory_order_relaxed)))
            counted->__decRef();
    }

    /// The previous object is let go after the handle has changed and with no lock held.
    Handle& operator=(Handle other) noexcept {
        const Reference previous = exchange(other.template handOver<T>(other.get()));
        if (previous.counted)
            previous.counted->__decRef();
        return *this;
    }

    void reset() noexcept { *this = nullptr; }

    /// Empty when `source` is, or when its object is no T.
    template <class U>
    static Handle dynamicCast(Handle<U> source) noexcept {
        T* object = dynamic_cast<T*>(source.get());
        return object ? Handle(source.template handOver<T>(object)) : Handle();
    }

    /// For an object found through a plain pointer that its destructor withdraws under a lock the caller holds: empty
    /// when the last handle has gone already.
    static Handle ifAlive(T* object) noexcept {
        return object && object->__tryIncRef() ? Handle(Reference{object, object}) : Handle();
    }

    T* get() const noexcept { return _object.load(std::memory_order_acquire); }
    explicit operator bool() const noexcept { return get() != nullptr; }

    /// Both throw the Exception "null pointer" when the handle is empty.
    T* operator->() const {
        T* object = get();
        if (!object) [[unlikely]]
            throwNullPointer();
        return object;
    }
    T& operator*() const { return *operator->(); }

    template <class U>
    bool operator==(const Handle<U>& other) const noexcept {
        return get() == other.get();
    }
    bool operator==(const T* object) const noexcept { return get() == object; }
    std::strong_ordering operator<=>(const Handle& other) const noexcept {
        return std::compare_three_way()(get(), other.get());
    }

private:
    template <class>
    friend class Handle;

    // The count's address is kept beside the object's, because reaching a virtual base needs the complete type.
    struct Reference {
        T* object = nullptr;
        Shared* counted = nullptr;
    };

    static constexpr std::uintptr_t Locked = 1;

    explicit Handle(Reference owned) noexcept : _object(owned.object), _counted(toWord(owned.counted)) {}

    static Shared* toShared(std::uintptr_t word) noexcept { return reinterpret_cast<Shared*>(word); }
    static std::uintptr_t toWord(Shared* counted) noexcept { return reinterpret_cast<std::uintptr_t>(counted); }

    Reference lock() const noexcept {
        std::uintptr_t word = 0;
        for (int turn = 0; (word = _counted.exchange(Locked, std::memory_order_acquire)) == Locked; ++turn)
            spinWait(turn);
        return {_object.load(std::memory_order_relaxed), toShared(word)};
    }

    void unlock(Shared* counted) const noexcept { _counted.store(toWord(counted), std::memory_order_release); }

    Reference share() const noexcept {
        if (!get())
            return {};
        const Reference held = lock();
        if (held.counted)
            held.counted->__incRef();
        unlock(held.counted);
        return held;
    }

    Reference exchange(Reference next) noexcept {
        const Reference previous = lock();
        _object.store(next.object, std::memory_order_release);
        unlock(next.counted);
        return previous;
    }

    Reference take() noexcept { return get() ? exchange({}) : Reference{}; }

    // Gives up the reference of a handle that no other thread can see, and which is destroyed next.
    template <class U>
    typename Handle<U>::Reference handOver(U* view) noexcept {
        Shared* counted = toShared(_counted.load(std::memory_order_relaxed));
        _counted.store(0, std::memory_order_relaxed);
        return {view, counted};
    }

    std::atomic<T*> _object = nullptr;
    mutable std::atomic<std::uintptr_t> _counted = 0; // a Shared*, or Locked
};

template <class T, class... Arguments>
Handle<T> makeHandle(Arguments&&... arguments) {
    return Handle<T>(new T(std::forward<Arguments>(arguments)...));
}

/// Keeps the object alive for at least five more seconds. It destroys nothing, so any lock may be held.
void delayRelease(Handle<Shared> object);

/// Releases the objects whose delay has run out. Call it with no lock held: their destructors run here.
void flushDelayRelease();

} // namespace Common

template <class T>
struct std::hash<Common::Handle<T>> {
    std::size_t operator()(const Common::Handle<T>& handle) const noexcept { return std::hash<T*>()(handle.get()); }
};
