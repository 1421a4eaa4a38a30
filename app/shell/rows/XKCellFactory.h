#pragma once

#include "app/shell/rows/TableViewModel.h"

namespace mirovo {

/// What a table screen asks of its factory.
class XKTableViewModelDelegate : public TableViewModel::Delegate {
public:
    virtual double heightForRow(TableView& table, IndexPath path, const TableViewModel& model) = 0;
};

/// Dequeues, fills and sizes the cell of a row object.
class XKCellFactory : public XKTableViewModelDelegate {
public:
    TableViewCell* cellForObject(TableView& table, IndexPath path, const NINibCellObject& row) override;
    double heightForRow(TableView& table, IndexPath path, const TableViewModel& model) override;

    /// Rows of the class `Object`, or of one derived from it, that name no cell themselves get this one.
    template <class Object>
    void mapObjectClass(const QString& cellClass) {
        const auto covers = [](const NINibCellObject& row) { return dynamic_cast<const Object*>(&row) != nullptr; };
        // Before the first that would also cover it, so that the nearest ancestor is met first.
        const auto wider =
            std::find_if(_mappings.begin(), _mappings.end(), [](const Mapping& each) { return each.covers(Object()); });
        _mappings.insert(wider, {covers, cellClass});
    }
    /// Empty for a row that has none.
    QString cellClassFromObject(const NINibCellObject& row) const;

private:
    struct Mapping {
        bool (*covers)(const NINibCellObject&);
        QString cellClass;
    };

    std::vector<Mapping> _mappings;
};

} // namespace mirovo
