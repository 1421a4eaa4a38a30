#include "Common/VerList.h"

#include "Common/IputStream.h"

namespace Common {
namespace {

class VerListI final : public VerList {
public:
    explicit VerListI(std::vector<short> entries) : _entries(std::move(entries)) {}

    short read(int step) override {
        if (!has(_index))
            return Exhausted;
        return _entries[size_t(std::exchange(_index, _index + step))];
    }

    void skip() override {
        if (!has(_index) || _index == 0)
            return;
        const int outer = levelAt(_index - 1);
        while (has(_index) && levelAt(_index) > outer)
            ++_index;
    }

    int getIndex() override { return _index; }
    void setIndex(int index) override { _index = index; }

private:
    bool has(int index) const { return index >= 0 && size_t(index) < _entries.size(); }
    int levelAt(int index) const { return _entries[size_t(index)] >> 12; }

    const std::vector<short> _entries;
    int _index = 0;
};

} // namespace

Handle<VerList> VerList::create(std::vector<short> entries) {
    return makeHandle<VerListI>(std::move(entries));
}

std::vector<short> VerList::readEntries(IputStream& in) {
    std::vector<short> entries;
    short count = 0;
    for (in.read(count); count > 0; --count)
        in.read(entries.emplace_back());
    return entries;
}

} // namespace Common
