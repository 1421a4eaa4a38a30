#pragma once

#include "app/ui/screens/ViewController.h"
#include "app/ui/tables/TableView.h"

namespace mirovo {

/// A form of fixed input rows: a section with a header for each title. A subclass gives the cells, as a rule those of
/// `tableView().addCell`, and may change the row count (1) and height (44).
class GroupTableVC : public ViewController, public TableViewDataSource, public TableViewDelegate {
public:
    TableView& tableView();
    QStringList titles;

    int numberOfSections() const override { return int(titles.size()); }
    int numberOfRowsInSection(int /*section*/) const override { return 1; }
    TableViewCell* cellForRow(TableView& table, IndexPath path) override;
    QWidget* viewForHeaderInSection(int section) override;
    double heightForHeaderInSection(int /*section*/) override { return 36; }
    void scrollViewWillBeginDragging() override { endEditing(view()); }

protected:
    void viewDidLoad() override;

private:
    TableView* _tableView = nullptr;
};

} // namespace mirovo
