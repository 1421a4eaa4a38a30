#pragma once

#include "app/base/Subject.h"
#include "app/ui/controls/ImageView.h"
#include "app/ui/views/Animation.h"
#include "app/ui/views/Draggable.h"

namespace mirovo {

/// Remote pictures in an endless row, of which one fills the view. It moves on by itself while it shows, and follows
/// a finger.
class Carousel : public View, public Draggable {
public:
    static constexpr MainQueue::Duration Interval = 5s;

    using View::View;

    /// Starts over at the first.
    void setImageUrls(const QStringList& urls);
    int currentIndex() const { return wrapped(qRound(_position)); }
    /// The index of each picture that comes to rest.
    Signal<int> scrolledToIndex() const { return _scrolledToIndex; }
    /// The index of each picture that is tapped: of the one that the finger came down on.
    Signal<int> itemSelected() const { return _itemSelected; }

    bool beginDrag(QPointF direction) override;
    void dragBy(QPointF step) override;
    void endDrag(QPointF velocity) override;

protected:
    void resizeEvent(QResizeEvent*) override { moveTo(_position); }
    void showEvent(QShowEvent*) override { restartTimer(); }
    void hideEvent(QHideEvent*) override { _timer.dispose(); }
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    int count() const { return int(_pictures.size()); }
    int wrapped(int index) const { return count() == 0 ? 0 : (index % count() + count()) % count(); }
    void moveTo(double position);
    void slideTo(int position);
    void restartTimer();

    QList<ImageView*> _pictures;
    /// In pictures from the first; it runs past both ends while the row moves.
    double _position = 0;
    int _pressedIndex = 0;
    Subject<int> _scrolledToIndex;
    Subject<int> _itemSelected;
    Animation _slide;
    Disposable _timer;
};

} // namespace mirovo
