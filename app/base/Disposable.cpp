#include "app/base/Disposable.h"

#include <QObject>
#include <QVariant>

#include <algorithm>
#include <utility>

namespace mirovo {

namespace detail {

Lifetime::~Lifetime() {
    end();
}

void Lifetime::end() {
    if (std::exchange(_ended, true))
        return;
    // Any of the steps may drop the last hold on this object.
    const auto tied = std::move(_tied);
    const auto cleanups = std::move(_cleanups);
    releaseHandlers();
    for (const auto& weak : tied)
        if (const auto other = weak.lock())
            other->end();
    for (const auto& cleanup : cleanups)
        cleanup();
}

void Lifetime::atEnd(std::function<void()> cleanup) {
    if (_ended)
        cleanup();
    else
        _cleanups.push_back(std::move(cleanup));
}

void Lifetime::tie(const std::shared_ptr<Lifetime>& other) {
    if (_ended)
        return other->end();
    std::erase_if(_tied, [](const auto& weak) { return weak.expired(); });
    _tied.push_back(other);
}

} // namespace detail

Disposable::Disposable(std::function<void()> cleanup) : _lifetime(std::make_shared<detail::Lifetime>()) {
    _lifetime->atEnd(std::move(cleanup));
}

Disposable& Disposable::operator=(Disposable&& other) noexcept {
    const Disposable previous(std::exchange(_lifetime, std::move(other._lifetime)));
    return *this;
}

void Disposable::dispose() {
    if (const auto lifetime = std::move(_lifetime))
        lifetime->end();
}

DisposeBag& DisposeBag::of(QObject& object) {
    static constexpr const char* Property = "_mirovoDisposeBag";
    auto bag = object.property(Property).value<std::shared_ptr<DisposeBag>>();
    if (!bag) {
        bag = std::make_shared<DisposeBag>();
        object.setProperty(Property, QVariant::fromValue(bag));
        // Emptied before the object's children go, which may send as they do.
        QObject::connect(&object, &QObject::destroyed, [bag] { bag->clear(); });
    }
    return *bag;
}

DisposeBag::Key DisposeBag::add(Disposable disposable) {
    std::erase_if(_items, [](const auto& item) { return item.second.isDisposed(); });
    _items.emplace_back(++_lastKey, std::move(disposable));
    return _lastKey;
}

Disposable DisposeBag::remove(Key key) {
    const auto item = std::find_if(_items.begin(), _items.end(), [key](const auto& each) { return each.first == key; });
    return item == _items.end() ? Disposable() : std::move(item->second);
}

void DisposeBag::clear() {
    const auto items = std::move(_items);
}

} // namespace mirovo
