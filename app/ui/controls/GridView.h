#pragma once

#include "app/ui/views/View.h"

#include <functional>
#include <vector>

namespace mirovo {

/// Equal items in rows of a fixed number of columns; the grid is as high as its rows. Set it up, then rebuild it.
class GridView : public View {
public:
    using View::View;

    int columnInRow = 3;
    /// The gap between two items of a row, and that between two rows.
    double verticalInterval = 0;
    double horizontalInterval = 0;
    /// An item's height over its width.
    double ratio = 1;
    int maxItem = 9;
    /// The registered view that each item is; else what `cellClass` makes; else a plain view.
    QString cellNibName;
    std::function<std::unique_ptr<QWidget>()> cellClass;
    std::function<void(GridView& grid, int index, QWidget& item)> configBlock;

    const std::vector<QWidget*>& views() const { return _views; }
    int usedItem() const { return _usedItem; }
    /// Only notes the count, `maxItem` at most.
    void setUsedItem(int count) { _usedItem = std::clamp(count, 0, std::max(maxItem, 0)); }

    /// Drops all items and makes `usedItem` new ones.
    void rebuildSubViews();
    /// Makes the items that are missing, drops those too many, and places all for the present width.
    void updateConstraints();
    std::unique_ptr<QWidget> createItemViewForIndex(int index);

private:
    void keepItems(int count);

    std::vector<QWidget*> _views;
    int _usedItem = 0;
};

} // namespace mirovo
