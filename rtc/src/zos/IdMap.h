#pragma once

#include <cstdint>
#include <limits>
#include <map>
#include <optional>
#include <utility>

/// Objects by id, enumerated in id order as pairs (id, object). Its owner does the locking.
template <class Object>
class ZOS_OMAP {
public:
    using Id = uint32_t;

    /// Hands out the ids from `first` to `last`; by default never -1, which means "none" everywhere.
    explicit ZOS_OMAP(Id first = 1, Id last = std::numeric_limits<Id>::max() - 1)
        : _first(first), _last(last), _next(first) {}

    /// Stores the object under the next free id. Ids count upward, so that of a removed object returns only after the
    /// last one has been reached. None when all are in use.
    std::optional<Id> add(Object object = {}) {
        const Id start = _next;
        do {
            const Id id = std::exchange(_next, _next == _last ? _first : _next + 1);
            if (!_objects.contains(id)) {
                _objects.emplace(id, std::move(object));
                return id;
            }
        } while (_next != start);
        return std::nullopt;
    }

    /// Stores the object under an id of the caller's choice; false when that is in use.
    bool addAt(Id id, Object object) { return _objects.try_emplace(id, std::move(object)).second; }

    /// Null when the id is not in use. The pointer holds until the id is removed.
    Object* find(Id id) { return const_cast<Object*>(std::as_const(*this).find(id)); }
    const Object* find(Id id) const {
        const auto found = _objects.find(id);
        return found == _objects.end() ? nullptr : &found->second;
    }

    /// Frees the id and hands the object back, so that the owner can let it go outside its lock.
    std::optional<Object> remove(Id id) {
        auto node = _objects.extract(id);
        return node ? std::optional<Object>(std::move(node.mapped())) : std::nullopt;
    }

    size_t size() const { return _objects.size(); }
    bool empty() const { return _objects.empty(); }

    auto begin() { return _objects.begin(); }
    auto end() { return _objects.end(); }
    auto begin() const { return _objects.begin(); }
    auto end() const { return _objects.end(); }

private:
    Id _first;
    Id _last;
    Id _next;
    std::map<Id, Object> _objects;
};
