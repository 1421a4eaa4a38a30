#include "app/ui/tables/CellPool.h"

namespace mirovo {

TableViewCell& CellPool::spare(const QString& name) {
    if (_free[name].isEmpty()) {
        std::unique_ptr<QWidget> view = Registry::makeView(name);
        auto* cell = dynamic_cast<TableViewCell*>(view.get());
        if (!cell)
            throw FormError(name + " is no cell");
        view.release()->setParent(&_table);
        cell->hide();
        _names[cell] = name;
        _free[name] << cell;
    }
    return *_free[name].last();
}

TableViewCell& CellPool::take(const QString& name) {
    spare(name);
    return *_free[name].takeLast();
}

void CellPool::giveBack(TableViewCell& cell) {
    _givenBack << &cell;
    if (!_names.contains(&cell))
        return;
    cell.reuseBag().clear();
    cell.prepareForReuse();
    _free[_names[&cell]] << &cell;
}

void CellPool::hideGivenBack() {
    for (TableViewCell* cell : std::exchange(_givenBack, {})) {
        endEditing(*cell);
        cell->hide();
    }
}

} // namespace mirovo
