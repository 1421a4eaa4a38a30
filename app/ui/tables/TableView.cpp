#include "app/ui/tables/TableView.h"

#include "app/ui/screens/Window.h"

#include <QCoreApplication>
#include <QMouseEvent>
#include <QScopedValueRollback>

namespace mirovo {

namespace {

TableViewDelegate indifferentDelegate;

} // namespace

TableView::TableView(QWidget* parent) : ScrollView(parent), _delegate(&indifferentDelegate) {
    scrolled().subscribe(this, [this](double offset) { _delegate->scrollViewDidScroll(offset); });
    dragBegan().subscribe(this, [this] { _delegate->scrollViewWillBeginDragging(); });
}

void TableView::setDataSource(TableViewDataSource* dataSource) {
    _dataSource = dataSource;
    setNeedsReload();
}

void TableView::setDelegate(TableViewDelegate* delegate) {
    _delegate = delegate ? delegate : &indifferentDelegate;
    setNeedsReload();
}

void TableView::setEmptyViewMaker(std::function<std::unique_ptr<QWidget>()> make) {
    _makeEmptyView = std::move(make);
    setNeedsReload();
}

void TableView::setNeedsReload() {
    _needsReload = true;
    QCoreApplication::postEvent(this, new QEvent(QEvent::LayoutRequest));
}

void TableView::reloadData() {
    if (_arranging)
        return setNeedsReload();
    _needsReload = true;
    measureContent();
    contentChanged();
}

void TableView::showAddedRows() {
    const QScopedValueRollback keeping(_keepsTouch, !_needsReload);
    reloadData();
}

void TableView::readItems() {
    _needsReload = false;
    if (!_keepsTouch) {
        _selected.reset();
        for (const TableViewCell* cell : visibleCells())
            dropStaleTaps(*cell);
    }
    const int first = _first;
    const int end = _end;
    // Backwards, so that the pool hands the same cells out for the same rows.
    while (_end > _first)
        takeOut(_items[--_end]);
    _first = _end = _rowCount = 0;

    _seenHeight = contentHeight();
    const std::vector<Item> before = std::exchange(_items, {});
    _seen.assign(before.begin() + first, before.begin() + (isVisible() ? end : first));
    for (Item& item : _seen)
        item.top += rowsTop() - qRound(contentOffset());
    _kept = -1;
    const int sections = _dataSource ? _dataSource->numberOfSections() : 0;
    for (int section = 0; section < sections; ++section) {
        addItem(Item::Header, {section}, _delegate->heightForHeaderInSection(section), before);
        const int rows = _dataSource->numberOfRowsInSection(section);
        for (int row = 0; row < rows; ++row) {
            const double height = _delegate->heightForRow({section, row});
            addItem(Item::Row, {section, row},
                    height > 0       ? height
                    : _rowHeight > 0 ? _rowHeight
                                     : AutomaticDimension,
                    before);
        }
        addItem(Item::Footer, {section}, std::max(0.0, _delegate->heightForFooterInSection(section)), before);
        _rowCount += rows;
    }
    keepPlace(before, first, end);
    showEmptyView();
}

void TableView::keepPlace(const std::vector<Item>& before, int first, int end) {
    if (contentOffset() - rowsTop() < theme::RowHeight)
        return;
    /// Rows that still stand together, by the old and the new place of the first.
    struct Group {
        int was;
        int is;
        int size = 0;
    };
    std::vector<Group> groups;
    for (int was = first, shift = 0; was < end; ++was) {
        if (before[was].id.isEmpty())
            continue;
        // A service may give several records the same id. Then it is the one that has moved as far as the row before,
        // or else the nearest.
        const auto now = std::ranges::min_element(_items, {}, [&](const Item& item) {
            const int moved = int(&item - _items.data()) - was;
            return std::tuple(item.id != before[was].id, moved != shift, std::abs(moved));
        });
        if (now == _items.end() || now->id != before[was].id)
            continue;
        const int is = int(now - _items.begin());
        shift = is - was;
        // Rows still stand together when others have gone from between them, but not when others have come.
        auto own = std::ranges::find_if(
            groups, [&](const Group& group) { return is > group.is && is - group.is <= was - group.was; });
        if (own == groups.end())
            own = groups.insert(own, {was, is});
        ++own->size;
    }
    const auto largest = std::ranges::max_element(
        groups, {}, [](const Group& group) { return std::pair(group.size, -std::abs(group.is - group.was)); });
    if (largest == groups.end())
        return;
    _kept = largest->is;
    _shift += _items[_kept].top - before[largest->was].top;
    if (_items[_kept].sizesItself)
        setHeight(_kept, before[largest->was].height);
}

void TableView::contentChanged() {
    ScrollView::contentChanged();
    if (const std::vector<Item> seen = std::exchange(_seen, {}); !seen.empty())
        restWhatHasMoved(seen);
}

void TableView::restWhatHasMoved(const std::vector<Item>& seen) {
    const auto isKnown = [](const Item& item) { return !item.id.isEmpty(); };
    // Where nothing is, as in a form, the rows change because the user has changed them.
    if (std::ranges::none_of(seen, isKnown) && std::ranges::none_of(_items, isKnown))
        return;
    const MainQueue::Duration now = MainQueue::steadyNow();
    const MainQueue::Duration rest = restAfterTap(std::exchange(_removalSince, {}));
    // Others may soon take the place of the rows, or are still coming back from beyond the end.
    if (isEmpty() || (contentHeight() < _seenHeight && contentOffset() > maxContentOffset()))
        return ignoreNextTaps(*this, rest);

    const auto whatStoodAt = [&](const QRect& place) {
        return std::ranges::find_if(
            seen, [&](const Item& each) { return each.top <= place.bottom() && place.top() < each.top + each.height; });
    };
    for (int index = _first; index < _end; ++index) {
        Item& item = _items[index];
        if (!item.view)
            continue;
        const QRect place = item.view->geometry();
        const auto before = whatStoodAt(place);
        if (before == seen.end())
            continue;
        const bool stays = before->top == place.top() && before->height == place.height() &&
                           before->kind == item.kind && before->path.section == item.path.section &&
                           before->id == item.id;
        item.restEnd = stays ? before->restEnd : now + rest;
        if (item.restEnd > now)
            ignoreNextTaps(*item.view, item.restEnd - now);
    }
    if (_headerView && whatStoodAt(_headerView->geometry()) != seen.end())
        ignoreNextTaps(*_headerView, rest);
}

void TableView::expectRemoval() {
    if (_removalSince == 0ms)
        _removalSince = MainQueue::steadyNow();
}

void TableView::addItem(Item::Kind kind, IndexPath path, double height, const std::vector<Item>& before) {
    if (height >= 0 && height < 1)
        return;
    // What stood here before is the best guess, and keeps the list still when a page is added.
    const std::size_t index = _items.size();
    const bool wasHere = index < before.size() && before[index].kind == kind && before[index].path == path;
    const int guess = wasHere ? before[index].height : kind == Item::Row ? _estimatedRowHeight : 1;
    _items.push_back({.kind = kind,
                      .path = path,
                      .sizesItself = height < 0,
                      .height = height < 0 ? guess : qRound(height),
                      .id = kind == Item::Row ? _dataSource->idOfRow(path) : QString(),
                      .top = rowsHeight()});
}

void TableView::showEmptyView() {
    _emptyView = isEmpty() && _makeEmptyView ? _makeEmptyView() : nullptr;
    if (!_emptyView)
        return;
    _emptyView->setParent(this);
    _emptyView->show();
}

void TableView::replace(QPointer<QWidget>& slot, QWidget* view) {
    if (slot)
        slot->hide();
    slot = view;
    if (view) {
        view->setParent(this);
        view->show();
    }
    QCoreApplication::postEvent(this, new QEvent(QEvent::LayoutRequest));
}

const TableView::Item* TableView::find(IndexPath path) const {
    const auto found = std::find_if(_items.begin(), _items.end(),
                                    [&](const Item& item) { return item.kind == Item::Row && item.path == path; });
    return found == _items.end() ? nullptr : &*found;
}

TableViewCell* TableView::cellForRow(IndexPath path) const {
    const Item* item = find(path);
    return item ? static_cast<TableViewCell*>(item->view.get()) : nullptr;
}

std::vector<TableViewCell*> TableView::visibleCells() const {
    std::vector<TableViewCell*> cells;
    for (int index = _first; index < _end; ++index)
        if (const Item& item = _items[index]; item.kind == Item::Row && item.view)
            cells.push_back(static_cast<TableViewCell*>(item.view.get()));
    return cells;
}

void TableView::scrollToRow(IndexPath path, bool animated) {
    if (const Item* item = find(path))
        setContentOffset(rowsTop() + item->top, animated);
}

bool TableView::setFormProperty(const FormProperty& property) {
    return property.set("rowHeight", this, &TableView::setRowHeight) ||
           property.set("estimatedRowHeight", this, &TableView::setEstimatedRowHeight) ||
           property.set("separatorColor", this, &TableView::setSeparatorColor) || View::setFormProperty(property);
}

void TableView::deselectRow() {
    select({});
}

void TableView::select(std::optional<IndexPath> path) {
    if (TableViewCell* cell = _selected ? cellForRow(*_selected) : nullptr)
        cell->setHighlighted(false);
    _selected = path;
    if (TableViewCell* cell = _selected ? cellForRow(*_selected) : nullptr)
        cell->setHighlighted(true);
}

const TableView::Item* TableView::rowAt(QPoint position) const {
    for (int index = _first; index < _end; ++index)
        if (const Item& item = _items[index];
            item.kind == Item::Row && item.view && item.view->geometry().contains(position))
            return &item;
    return nullptr;
}

void TableView::mousePressEvent(QMouseEvent* event) {
    const Item* row = event->button() == Qt::LeftButton ? rowAt(event->pos()) : nullptr;
    select(row ? std::optional(row->path) : std::nullopt);
}

void TableView::mouseReleaseEvent(QMouseEvent* event) {
    const Item* row = rowAt(event->pos());
    if (row && row->path == _selected)
        _delegate->didSelectRow(row->path);
    else
        deselectRow();
}

void TableView::hideEvent(QHideEvent*) {
    deselectRow();
}

} // namespace mirovo
