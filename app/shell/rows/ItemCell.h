#pragma once

#include "app/base/Model.h"
#include "app/shell/rows/NibCell.h"
#include "app/ui/Screen.h"

namespace mirovo {

/// A cell whose row object holds one record, as a `Ref<Item>`.
template <class Item>
class ItemCell : public NibCell {
public:
    void shouldUpdateCellWithObject(const NINibCellObject& row) final {
        _item = row.info<Ref<Item>>();
        showItem(*_item);
    }

    const Ref<Item>& item() const { return _item; }

protected:
    /// Sets all that differs from row to row.
    virtual void showItem(const Item& item) = 0;

private:
    Ref<Item> _item;
};

/// The nested record, or an empty one where the service has left it out.
template <class Record>
const Record& orEmpty(const Ref<Record>& record) {
    static const Record empty;
    return record ? *record : empty;
}

} // namespace mirovo
