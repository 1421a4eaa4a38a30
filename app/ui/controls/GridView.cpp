#include "app/ui/controls/GridView.h"

#include "app/ui/forms/Registry.h"

namespace mirovo {

void GridView::rebuildSubViews() {
    keepItems(0);
    updateConstraints();
}

void GridView::updateConstraints() {
    keepItems(_usedItem);
    const int columns = std::max(columnInRow, 1);
    const double itemWidth = (width() - (columns - 1) * verticalInterval) / columns;
    const QSizeF size(itemWidth, itemWidth * ratio);
    QRectF place;
    for (int index = 0; index < _usedItem; ++index) {
        if (index == int(_views.size())) {
            _views.push_back(createItemViewForIndex(index).release());
            _views.back()->setParent(this);
            _views.back()->show();
        }
        const int row = index / columns, column = index % columns;
        place = {{column * (size.width() + verticalInterval), row * (size.height() + horizontalInterval)}, size};
        _views[index]->setGeometry({place.topLeft().toPoint(), place.bottomRight().toPoint() - QPoint(1, 1)});
    }
    if (_usedItem > 0)
        setFixedHeight(std::max(0, qRound(place.bottom())));
}

std::unique_ptr<QWidget> GridView::createItemViewForIndex(int index) {
    std::unique_ptr<QWidget> item = !cellNibName.isEmpty() ? Registry::makeView(cellNibName)
                                    : cellClass            ? cellClass()
                                                           : std::make_unique<View>();
    if (configBlock)
        configBlock(*this, index, *item);
    return item;
}

void GridView::keepItems(int count) {
    for (; int(_views.size()) > count; _views.pop_back())
        removeFromSuperview(*_views.back());
}

} // namespace mirovo
