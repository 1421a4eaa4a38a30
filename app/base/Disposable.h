#pragma once

#include <functional>
#include <memory>
#include <vector>

class QObject;

namespace mirovo {

namespace detail {

/// The span of one piece of work. It ends once, at the latest when nobody holds it, and ends those tied to it.
class Lifetime {
public:
    Lifetime() = default;
    Lifetime(const Lifetime&) = delete;
    Lifetime& operator=(const Lifetime&) = delete;
    virtual ~Lifetime();

    bool hasEnded() const { return _ended; }
    void end();
    /// Runs `cleanup` at the end; at once, when that has passed.
    void atEnd(std::function<void()> cleanup);
    /// Ends `other` with this one, but doesn't keep it alive: a chain of signals lives only as long as its source.
    void tie(const std::shared_ptr<Lifetime>& other);

private:
    virtual void releaseHandlers() {}

    bool _ended = false;
    std::vector<std::function<void()>> _cleanups;
    std::vector<std::weak_ptr<Lifetime>> _tied;
};

} // namespace detail

/// Owns a subscription, a timer or any other undoable thing, and ends it when disposed, overwritten or destroyed.
class [[nodiscard]] Disposable {
public:
    Disposable() = default;
    explicit Disposable(std::function<void()> cleanup);
    explicit Disposable(std::shared_ptr<detail::Lifetime> lifetime) : _lifetime(std::move(lifetime)) {}
    Disposable(Disposable&&) noexcept = default;
    Disposable& operator=(Disposable&& other) noexcept;
    ~Disposable() { dispose(); }

    void dispose();
    /// Also true when the work has ended by itself.
    bool isDisposed() const { return !_lifetime || _lifetime->hasEnded(); }

private:
    std::shared_ptr<detail::Lifetime> _lifetime;
};

/// Owns any number of disposables. Declare it after the members that its handlers use.
class DisposeBag {
public:
    using Key = unsigned long long;

    DisposeBag() = default;
    DisposeBag(const DisposeBag&) = delete;
    DisposeBag& operator=(const DisposeBag&) = delete;
    ~DisposeBag() { clear(); }

    /// The bag that goes with a Qt object, made on first use.
    static DisposeBag& of(QObject& object);

    Key add(Disposable disposable);
    /// Takes one out again without disposing it.
    Disposable remove(Key key);
    /// Disposes all; the bag can be used again.
    void clear();

private:
    std::vector<std::pair<Key, Disposable>> _items;
    Key _lastKey = 0;
};

/// As a parameter: who a subscription or a timer ends with. Pass a bag, or a Qt object (`this`).
class Owner {
public:
    Owner(DisposeBag& bag) : _bag(bag) {}
    Owner(QObject* object) : _bag(DisposeBag::of(*object)) {}

    void keep(Disposable disposable) const { _bag.add(std::move(disposable)); }

private:
    DisposeBag& _bag;
};

} // namespace mirovo
