#pragma once

#include "app/ui/tables/TableViewCell.h"

#include <QHash>

namespace mirovo {

/// A table's reusable cells, by the name under which their class is registered.
class CellPool {
public:
    explicit CellPool(QWidget& table) : _table(table) {}

    /// A free cell, which stays free; made when there is none. Throws FormError when the name is no cell's.
    TableViewCell& spare(const QString& name);
    TableViewCell& take(const QString& name);
    /// Frees a cell, but leaves it on the screen: a reload takes it again at once, with the keyboard focus in it.
    void giveBack(TableViewCell& cell);
    void keepShown(TableViewCell& cell) { _givenBack.removeAll(&cell); }
    void hideGivenBack();

private:
    QWidget& _table;
    QHash<QString, QList<TableViewCell*>> _free;
    QHash<TableViewCell*, QString> _names;
    QList<TableViewCell*> _givenBack;
};

} // namespace mirovo
