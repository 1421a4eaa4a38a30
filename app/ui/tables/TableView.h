#pragma once

#include "app/ui/tables/CellPool.h"
#include "app/ui/tables/ScrollView.h"
#include "app/ui/tables/TableViewSource.h"

#include <QPointer>

namespace mirovo {

/// Sections of rows that hold live controls and may size themselves. Only what is in sight has a widget, and a row is
/// measured when it first comes into sight. In a form: rowHeight, estimatedRowHeight, separatorColor.
class TableView : public ScrollView {
public:
    explicit TableView(QWidget* parent = nullptr);

    /// Neither is owned. Setting one has the table reload before it next shows.
    void setDataSource(TableViewDataSource* dataSource);
    void setDelegate(TableViewDelegate* delegate);
    /// Where the data source tells what its rows are about, those in sight stay where the reader has them, unless that
    /// is the list's beginning. Whatever comes to stand where something else stood takes no taps for a while.
    void reloadData();
    /// The same for rows that the data source has only added at the end: a finger may go on pressing one of those
    /// before them. After a change of the data source there is no difference.
    void showAddedRows();
    /// The user has just tapped what takes a row away: see `restAfterTap`.
    void expectRemoval();

    /// For rows whose height the delegate leaves open; `AutomaticDimension` at first.
    double rowHeight() const { return _rowHeight; }
    void setRowHeight(double height) { _rowHeight = height; }
    void setEstimatedRowHeight(int height) { _estimatedRowHeight = height; }
    /// `theme::clear` for no separators.
    void setSeparatorColor(const QColor& color) { _separatorColor = color; }

    /// Views above and below all sections, as high as their content or their fixed height asks, whenever that changes.
    /// The table takes them; one that is replaced is hidden, and may be set again.
    QWidget* tableHeaderView() const { return _headerView; }
    void setTableHeaderView(QWidget* view) { replace(_headerView, view); }
    void setTableFooterView(QWidget* view) { replace(_footerView, view); }
    /// Makes what shows while there are no rows; asked at each reload that finds none.
    void setEmptyViewMaker(std::function<std::unique_ptr<QWidget>()> make);

    /// A free cell of the class registered under `name`, or a new one.
    TableViewCell& dequeueCell(const QString& name) { return _pool.take(name); }
    template <class Cell>
    Cell& dequeueCell(const QString& name) {
        return dynamic_cast<Cell&>(dequeueCell(name));
    }
    /// A cell of that class to put questions to; it shows no row.
    const TableViewCell& prototypeCell(const QString& name) { return _pool.spare(name); }
    /// A cell for one fixed row, which is never reused and so keeps what was typed into it.
    template <class Cell>
    Cell& addCell() {
        Cell* cell = loadFromNibFile<Cell>().release();
        cell->setParent(this);
        cell->hide();
        return *cell;
    }

    /// As of the last reload.
    int numberOfRows() const { return _rowCount; }
    /// Null while the row is out of sight.
    TableViewCell* cellForRow(IndexPath path) const;
    std::vector<TableViewCell*> visibleCells() const;
    void scrollToRow(IndexPath path, bool animated = false);
    /// A tapped row stays highlighted until this, the next tap, a reload or the table's leaving the screen.
    void deselectRow();

    bool setFormProperty(const FormProperty& property) override;

protected:
    void measureContent() override;
    int placeContent() override;
    void contentChanged() override;
    int contentHeight() const override { return rowsTop() + std::max(rowsHeight() + _footerHeight, _emptyHeight); }
    bool isEmpty() const override { return _rowCount == 0; }

    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    /// A row, or a section's header or footer.
    struct Item {
        enum Kind { Header, Row, Footer } kind;
        IndexPath path;
        bool sizesItself;
        int height;
        /// Of what the row is about.
        QString id = {};
        /// From the top of the first section.
        int top = 0;
        QPointer<QWidget> view = {};
        bool ownsView = false;
        /// The steady time until which it takes no taps.
        MainQueue::Duration restEnd = {};
    };

    void readItems();
    void addItem(Item::Kind kind, IndexPath path, double height, const std::vector<Item>& before);
    void keepPlace(const std::vector<Item>& before, int first, int end);
    void restWhatHasMoved(const std::vector<Item>& seen);
    void showEmptyView();
    void replace(QPointer<QWidget>& slot, QWidget* view);
    void setNeedsReload();

    int rowsTop() const { return _headerHeight; }
    int rowsHeight() const { return _items.empty() ? 0 : _items.back().top + _items.back().height; }
    int itemAt(int y) const;
    const Item* rowAt(QPoint position) const;
    const Item* find(IndexPath path) const;
    void fillViewport(int top);
    void bringIn(int index);
    QWidget* makeHeader(Item& item);
    void takeOut(Item& item);
    void measure(int index);
    void setHeight(int index, int height);
    void select(std::optional<IndexPath> path);

    TableViewDataSource* _dataSource = nullptr;
    TableViewDelegate* _delegate;
    double _rowHeight = AutomaticDimension;
    int _estimatedRowHeight = theme::RowHeight;
    QColor _separatorColor = theme::Separator;

    std::vector<Item> _items;
    /// The items from `_first` up to `_end` have their widgets.
    int _first = 0;
    int _end = 0;
    int _rowCount = 0;
    bool _needsReload = false;
    /// A reload that a cell or the delegate asks for meanwhile waits for the next turn.
    bool _arranging = false;
    bool _keepsTouch = false;
    /// The row by which the last reload has kept the reader's place, until that is laid out; -1 for none.
    int _kept = -1;
    /// How far that reload has moved the row down.
    int _shift = 0;
    /// What was in sight before the reload that is being laid out, with its `top` from that of the table.
    std::vector<Item> _seen;
    /// The content's height at that time.
    int _seenHeight = 0;
    /// The steady time at which the user first tapped for a removal since the last reload.
    MainQueue::Duration _removalSince{};
    std::optional<IndexPath> _selected;
    CellPool _pool{*this};

    QPointer<QWidget> _headerView;
    QPointer<QWidget> _footerView;
    int _headerHeight = 0;
    int _footerHeight = 0;
    std::function<std::unique_ptr<QWidget>()> _makeEmptyView;
    std::unique_ptr<QWidget> _emptyView;
    int _emptyHeight = 0;
};

} // namespace mirovo
