#include "app/shell/bases/GroupTableVC.h"

#include "app/shell/cells/TitleView.h"
#include "app/ui/containers/NavigationBar.h"

namespace mirovo {

TableView& GroupTableVC::tableView() {
    if (!_tableView)
        _tableView = new TableView(&formRoot());
    return *_tableView;
}

TableViewCell* GroupTableVC::cellForRow(TableView& table, IndexPath) {
    return &table.dequeueCell("TableViewCell");
}

QWidget* GroupTableVC::viewForHeaderInSection(int section) {
    std::unique_ptr<TitleView> header = TitleView::titleView();
    header->titleLabel->setText(titles.value(section));
    return header.release();
}

void GroupTableVC::viewDidLoad() {
    TableView& table = tableView();
    pinToEdges(table, view());
    table.setDataSource(this);
    table.setDelegate(this);
    table.setBackgroundColor(theme::Background);
    table.setSeparatorColor(theme::Clear);
    table.setRowHeight(theme::RowHeight);
    navigationBar().setBackButtonTitle(" ");
}

} // namespace mirovo
