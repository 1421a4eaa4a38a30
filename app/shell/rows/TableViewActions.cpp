#include "app/shell/rows/TableViewActions.h"

#include "app/ui/tables/TableView.h"

namespace mirovo {

TableViewActions::TableViewActions(ViewController& target, TableViewDelegate& screen, TableView& table, RowAt rowAt)
    : _target(target), _screen(screen), _table(table), _rowAt(std::move(rowAt)) {}

Row TableViewActions::attachToObject(const Row& row, TapBlock block) const {
    row->_tapBlock = std::move(block);
    return row;
}

Row TableViewActions::attachToObject(const Row& row, std::function<void()> action) const {
    return attachToObject(row, [action = std::move(action)](const NINibCellObject&, ViewController&, IndexPath) {
        action();
        return true;
    });
}

void TableViewActions::willDisplayCell(TableViewCell& cell, IndexPath path) {
    const Row row = _rowAt(path);
    cell.setHighlightsWhenTouched(row && row->_tapBlock);
    _screen.willDisplayCell(cell, path);
}

void TableViewActions::didSelectRow(IndexPath path) {
    if (const Row row = _rowAt(path); row && row->_tapBlock && row->_tapBlock(*row, _target, path))
        _table.deselectRow();
    _screen.didSelectRow(path);
}

TapBlock XKPushNibControllerAction(const QString& nibName, ConfigBlock<> configure) {
    return [nibName, configure](const NINibCellObject& row, ViewController& target, IndexPath) {
        const ScreenPtr screen = loadScreen(nibName);
        if (!screen)
            return false;
        if (configure)
            configure(row, target, *screen);
        target.push(screen);
        return true;
    };
}

} // namespace mirovo
