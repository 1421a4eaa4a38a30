#pragma once

#include <QString>

#include <algorithm>
#include <map>
#include <vector>

namespace peers {

using Id = int; ///< 0 is no record.

inline Id toId(const QString& text) {
    return text.toInt();
}

/// Records by their `id`. A record stays where it is until it is removed, and an id is never given out twice.
template <class Record>
class Table {
public:
    explicit Table(Id firstId = 1) : _nextId(firstId) {}

    /// Gives the record the next id unless it brings its own.
    Record& add(Record record) {
        if (record.id == 0)
            record.id = _nextId;
        _nextId = std::max(_nextId, record.id + 1);
        return _records[record.id] = record;
    }

    void remove(Id id) { _records.erase(id); }

    /// For ids that the store itself holds.
    Record& at(Id id) { return _records.at(id); }

    Record* find(Id id) {
        const auto found = _records.find(id);
        return found == _records.end() ? nullptr : &found->second;
    }

    /// Oldest first.
    template <class Test>
    std::vector<Record*> where(Test test) {
        std::vector<Record*> found;
        for (auto& [id, record] : _records)
            if (test(record))
                found.push_back(&record);
        return found;
    }

    template <class Test>
    std::vector<Record*> newest(Test test) {
        auto found = where(test);
        std::ranges::reverse(found);
        std::ranges::stable_sort(found, std::greater(), &Record::createdAt);
        return found;
    }

    template <class Test>
    Record* first(Test test) {
        const auto found = where(test);
        return found.empty() ? nullptr : found.front();
    }

    template <class Test>
    int count(Test test) {
        return int(where(test).size());
    }

    std::vector<Record*> all() {
        return where([](const Record&) { return true; });
    }

private:
    std::map<Id, Record> _records;
    Id _nextId;
};

/// A test for `Table::where` and its kin: `where(is(&Order::slotId, slot.id))`.
template <class Record, class Value>
auto is(Value Record::*field, std::type_identity_t<Value> value) {
    return [field, value](const Record& record) { return record.*field == value; };
}

} // namespace peers
