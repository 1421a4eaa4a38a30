#include "app/shell/rows/TableViewModel.h"

namespace mirovo {

TableViewModel::TableViewModel(Delegate& delegate, const std::vector<Entry>& entries) : _delegate(delegate) {
    for (const Entry& entry : entries) {
        if (const auto* title = std::get_if<QString>(&entry))
            _sections.push_back({*title});
        else
            addObject(std::get<Row>(entry));
    }
}

Row TableViewModel::objectAtIndexPath(IndexPath path) const {
    return path.row >= 0 && path.row < numberOfRowsInSection(path.section) ? _sections[path.section].rows[path.row]
                                                                           : nullptr;
}

void TableViewModel::addObject(const Row& row) {
    if (!row)
        return;
    if (_sections.empty())
        _sections.emplace_back();
    _sections.back().rows.push_back(row);
}

int TableViewModel::numberOfRowsInSection(int section) const {
    return has(section) ? int(_sections[section].rows.size()) : 0;
}

TableViewCell* TableViewModel::cellForRow(TableView& table, IndexPath path) {
    const Row row = objectAtIndexPath(path);
    return row ? _delegate.cellForObject(table, path, *row) : nullptr;
}

QString TableViewModel::titleForHeaderInSection(int section) const {
    return has(section) ? _sections[section].title : QString();
}

QString TableViewModel::idOfRow(IndexPath path) const {
    const Row row = objectAtIndexPath(path);
    return row ? row->id : QString();
}

} // namespace mirovo
