#pragma once

#include "app/shell/rows/NINibCellObject.h"
#include "app/ui/tables/TableViewCell.h"

namespace mirovo {

/// A cell that fills itself from a row object. Register its class, and lay its form beside it.
class NibCell : public TableViewCell {
public:
    using TableViewCell::TableViewCell;

    /// Sets all that differs from row to row: the cell may have shown another before.
    virtual void shouldUpdateCellWithObject(const NINibCellObject& /*row*/) {}
    /// Asked of any cell of the class. What isn't positive means the table's row height.
    virtual double heightForObject(const NINibCellObject& /*row*/, IndexPath, const TableView&) const {
        return AutomaticDimension;
    }
};

} // namespace mirovo
