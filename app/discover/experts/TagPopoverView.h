#pragma once

#include "app/ui/Screen.h"
#include "app/ui/overlays/Overlay.h"

namespace mirovo {

/// All the categories as a grid, three to a row, that slides down over a dimmed view. Make one with `new` for each
/// showing: from `showToView` on that view owns it.
class TagPopoverView : public Overlay {
public:
    TagPopoverView(const QStringList& tags, int currentIndex);

    void showToView(QWidget& view);
    void dismiss() { disappear(true); }
    /// The index that the user chose, or the current one after a tap beside the grid. The popover then goes.
    Signal<int> selectedObj() const { return _selected; }

private:
    void choose(int index);
    void arrange() override;
    void tapped(QPoint position) override;

    View* _tagView = new View(this);
    QList<Button*> _buttons;
    int _currentIndex;
    Subject<int> _selected;
};

} // namespace mirovo
