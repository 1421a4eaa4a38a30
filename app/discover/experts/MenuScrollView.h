#pragma once

#include "app/ui/Screen.h"
#include "app/ui/views/Animation.h"
#include "app/ui/views/Draggable.h"

namespace mirovo {

/// A line of titles, of which one is coloured and underlined. Titles that fit are spread over the screen's width;
/// others scroll sideways.
class MenuScrollView : public View, public Draggable {
public:
    using View::View;

    void setLists(const QStringList& titles);
    /// Whether the titles don't fit on the screen.
    bool needMore() const;
    /// Also scrolls the title towards the middle. Sends nothing.
    void setCurrentIndex(int index);
    /// The index of each title that the user taps.
    Signal<int> selectedObj() const { return _selected; }

    bool beginDrag(QPointF direction) override;
    void dragBy(QPointF step) override { scrollTo(_offset - step.x()); }
    void endDrag(QPointF) override {}
    /// Stops the line, so that no title slips away from under the finger.
    bool catchTouch() override;

protected:
    void resizeEvent(QResizeEvent*) override { scrollTo(_offset); }

private:
    /// The widths of the titles before the one at `end`, together.
    int lengthUpTo(qsizetype end) const;
    double gap() const;
    /// In the content. The place after the last title is the content's width.
    double leftOf(qsizetype index) const { return lengthUpTo(index) + double(index + 1) * gap(); }
    void scrollTo(double offset);

    QList<Button*> _labels;
    View* _line = new View(this);
    int _currentIndex = 0;
    double _offset = 0;
    Subject<int> _selected;
    Animation _scroll;
};

} // namespace mirovo
