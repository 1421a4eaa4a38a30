#include "app/shell/rows/XKCellFactory.h"

#include "app/shell/rows/NibCell.h"
#include "app/ui/tables/TableView.h"

namespace mirovo {

TableViewCell* XKCellFactory::cellForObject(TableView& table, IndexPath, const NINibCellObject& row) {
    const QString name = cellClassFromObject(row);
    TableViewCell* cell = name.isEmpty() ? nullptr : &table.dequeueCell(name);
    if (auto* fillable = dynamic_cast<NibCell*>(cell))
        fillable->shouldUpdateCellWithObject(row);
    return cell;
}

double XKCellFactory::heightForRow(TableView& table, IndexPath path, const TableViewModel& model) {
    const Row row = model.objectAtIndexPath(path);
    const QString name = row ? cellClassFromObject(*row) : QString();
    const auto* cell = name.isEmpty() ? nullptr : dynamic_cast<const NibCell*>(&table.prototypeCell(name));
    const double height = cell ? cell->heightForObject(*row, path, table) : 0;
    return height > 0 ? height : table.rowHeight();
}

QString XKCellFactory::cellClassFromObject(const NINibCellObject& row) const {
    if (!row.cellNib.isEmpty())
        return row.cellNib;
    for (const Mapping& mapping : _mappings)
        if (mapping.covers(row))
            return mapping.cellClass;
    return {};
}

} // namespace mirovo
