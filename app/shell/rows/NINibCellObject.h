#pragma once

#include "app/ui/tables/TableViewSource.h"

#include <any>
#include <functional>
#include <memory>

namespace mirovo {

class NINibCellObject;
class ViewController;

using Row = std::shared_ptr<NINibCellObject>;
/// Runs when a row is tapped, with the table's screen as `target`. True deselects the row.
using TapBlock = std::function<bool(const NINibCellObject& row, ViewController& target, IndexPath path)>;

/// One row of a table model: the name under which its cell class is registered, and the item that the cell shows.
/// Rows that name the same cell reuse each other's cells.
class NINibCellObject {
public:
    explicit NINibCellObject(QString cellNib = {}, std::any userInfo = {}, QString id = {})
        : cellNib(std::move(cellNib)), userInfo(std::move(userInfo)), id(std::move(id)) {}
    virtual ~NINibCellObject() = default;

    static Row objectWithNib(QString cellNib, std::any userInfo = {}, QString id = {}) {
        return std::make_shared<NINibCellObject>(std::move(cellNib), std::move(userInfo), std::move(id));
    }

    /// `userInfo` as what it was given as; throws std::bad_any_cast for any other type.
    template <class Item>
    const Item& info() const {
        return std::any_cast<const Item&>(userInfo);
    }

    QString cellNib;
    std::any userInfo;
    /// See `TableViewDataSource::idOfRow`.
    QString id;

private:
    friend class TableViewActions;

    TapBlock _tapBlock;
};

} // namespace mirovo
