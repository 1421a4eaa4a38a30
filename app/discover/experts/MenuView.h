#pragma once

#include "app/discover/experts/MenuScrollView.h"

namespace mirovo {

/// A bar of category titles. When they don't fit, a button at its end asks the owner to open or close the full list.
class MenuView : public View {
public:
    MenuView();

    void setLists(const QStringList& titles);
    void setCurrentIndex(int index) { _scrollView->setCurrentIndex(index); }
    /// While the owner shows the full list, a caption covers the titles.
    void setExpanded(bool expanded);

    /// The index of each title that the user taps.
    Signal<int> selectedObj() const { return _scrollView->selectedObj(); }
    /// Whether the bar is expanded, after each tap on its button.
    Signal<bool> moreClickObj() const { return _moreClicks; }

protected:
    void resizeEvent(QResizeEvent*) override { arrange(); }

private:
    void arrange();

    MenuScrollView* _scrollView = new MenuScrollView(this);
    Button* _titleLabel = new Button("选择类别", this);
    Button* _rightButton = new Button("更多", this);
    Subject<bool> _moreClicks;
};

} // namespace mirovo
