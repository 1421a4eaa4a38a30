#pragma once

#include "app/shell/rows/NINibCellObject.h"

#include <variant>
#include <vector>

namespace mirovo {

/// Sections of row objects, as the data source of a table.
class TableViewModel : public TableViewDataSource {
public:
    /// A text starts a section with that title.
    using Entry = std::variant<QString, Row>;

    class Delegate {
    public:
        virtual ~Delegate() = default;
        virtual TableViewCell* cellForObject(TableView& table, IndexPath path, const NINibCellObject& row) = 0;
    };

    explicit TableViewModel(Delegate& delegate, const std::vector<Entry>& entries = {});

    /// Null outside the model.
    Row objectAtIndexPath(IndexPath path) const;
    /// Appends to the last section, making one when there is none. Changes show with the table's next reload.
    void addObject(const Row& row);

    int numberOfSections() const override { return int(_sections.size()); }
    int numberOfRowsInSection(int section) const override;
    TableViewCell* cellForRow(TableView& table, IndexPath path) override;
    QString titleForHeaderInSection(int section) const override;
    QString idOfRow(IndexPath path) const override;

private:
    struct Section {
        QString title;
        std::vector<Row> rows = {};
    };

    bool has(int section) const { return section >= 0 && section < numberOfSections(); }

    Delegate& _delegate;
    std::vector<Section> _sections;
};

using TableModelPtr = std::shared_ptr<TableViewModel>;

} // namespace mirovo
