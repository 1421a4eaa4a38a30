#include "app/ui/tables/TableView.h"

#include "app/ui/screens/Window.h"

#include <QScopedValueRollback>

namespace mirovo {

// The part of TableView that gives widgets to what is in sight, and measures and places them.

void TableView::measureContent() {
    if (_arranging)
        return;
    const QScopedValueRollback arranging(_arranging, true);
    if (_needsReload)
        readItems();
    _headerHeight = _headerView ? fittingHeight(*_headerView, width()) : 0;
    _footerHeight = _footerView ? fittingHeight(*_footerView, width()) : 0;
    _emptyHeight = _emptyView ? std::max(height() - rowsTop(), fittingHeight(*_emptyView, width())) : 0;
    for (int index = _first; index < _end; ++index)
        measure(index);
}

int TableView::placeContent() {
    if (_arranging)
        return 0;
    if (!isVisible())
        return std::exchange(_shift, 0);
    const QScopedValueRollback arranging(_arranging, true);

    // A row that comes in above those on show and turns out higher than guessed must not push them down.
    int correction = std::exchange(_shift, 0);
    int offset = qRound(contentOffset()) + correction;
    const int inSight = _first < _end ? _first : std::exchange(_kept, -1);
    const int anchor = offset > 0 ? inSight : -1;
    for (int moved = 1; moved != 0; correction += moved, offset += moved) {
        const int before = anchor < 0 ? 0 : _items[anchor].top;
        fillViewport(offset - rowsTop());
        moved = anchor >= _first && anchor < _end ? _items[anchor].top - before : 0;
    }
    _pool.hideGivenBack();

    const auto put = [&](QWidget* view, int top, int height) {
        if (view)
            view->setGeometry(0, top - offset, width(), height);
    };
    for (int index = _first; index < _end; ++index)
        put(_items[index].view, rowsTop() + _items[index].top, _items[index].height);
    put(_headerView, 0, _headerHeight);
    put(_footerView, rowsTop() + rowsHeight(), _footerHeight);
    put(_emptyView.get(), rowsTop(), _emptyHeight);
    return correction;
}

int TableView::itemAt(int y) const {
    const auto endsAbove = [y](const Item& item) { return item.top + item.height <= y && item.top < y; };
    return int(std::partition_point(_items.begin(), _items.end(), endsAbove) - _items.begin());
}

void TableView::fillViewport(int top) {
    const int first = itemAt(top);
    const int oldFirst = _first;
    const int oldEnd = _end;
    const int likelyEnd = itemAt(top + height()) + 1;
    const auto stays = [&](int index) {
        return index >= std::max(first, oldFirst) && index < std::min(likelyEnd, oldEnd);
    };
    for (int index = oldFirst; index < oldEnd; ++index)
        if (!stays(index))
            takeOut(_items[index]);

    for (_first = _end = first; _end < int(_items.size()) && _items[_end].top < top + height(); ++_end)
        if (!stays(_end))
            bringIn(_end);
    for (int index = _end; index < oldEnd; ++index)
        takeOut(_items[index]);
}

void TableView::bringIn(int index) {
    Item& item = _items[index];
    if (item.kind == Item::Header) {
        item.view = makeHeader(item);
    } else if (TableViewCell* cell =
                   item.kind == Item::Row && _dataSource ? _dataSource->cellForRow(*this, item.path) : nullptr) {
        const bool endsSection =
            index + 1 == int(_items.size()) || _items[index + 1].kind != Item::Row || _items[index + 1].path.row == 0;
        cell->setSeparator(_separatorColor, endsSection ? 0 : theme::Margin);
        cell->setHighlighted(item.path == _selected);
        _delegate->willDisplayCell(*cell, item.path);
        _pool.keepShown(*cell);
        item.view = cell;
    }
    if (item.view) {
        if (item.view->parent() != this)
            item.view->setParent(this);
        item.view->resize(width(), item.height);
        item.view->show();
    }
    measure(index);
}

QWidget* TableView::makeHeader(Item& item) {
    QWidget* view = _delegate->viewForHeaderInSection(item.path.section);
    const QString title = _dataSource ? _dataSource->titleForHeaderInSection(item.path.section) : QString();
    if (!view && !title.isEmpty()) {
        auto* label = new Label(title, theme::font(13), theme::SecondaryText);
        label->setAlignment(Qt::AlignLeft | Qt::AlignBottom);
        label->setContentsMargins(theme::Margin, 10, theme::Margin, 6);
        view = label;
    }
    item.ownsView = view && !view->parent();
    return view;
}

void TableView::takeOut(Item& item) {
    QWidget* view = std::exchange(item.view, nullptr);
    if (!view)
        return;
    if (item.kind == Item::Row)
        _pool.giveBack(*static_cast<TableViewCell*>(view));
    else if (item.ownsView)
        removeFromSuperview(*view);
    else
        view->hide();
}

void TableView::measure(int index) {
    Item& item = _items[index];
    if (!item.sizesItself)
        return;
    int height = item.view ? fittingHeight(*item.view, width()) : 0;
    if (height == 0 && item.kind == Item::Row)
        height = theme::RowHeight;
    setHeight(index, height);
}

void TableView::setHeight(int index, int height) {
    if (const int growth = height - std::exchange(_items[index].height, height))
        for (auto later = _items.begin() + index + 1; later != _items.end(); ++later)
            later->top += growth;
}

} // namespace mirovo
