#pragma once

#include "app/ui/tables/RefreshControl.h"
#include "app/ui/views/Animation.h"
#include "app/ui/views/Draggable.h"

namespace mirovo {

/// Content that scrolls up and down under a finger or a wheel, glides on and bounces at its ends; what a form's
/// QScrollArea becomes. Its content is its first child, as wide as the view and at least as high.
class ScrollView : public View, public Draggable {
public:
    explicit ScrollView(QWidget* parent = nullptr);

    /// How far the content has moved up; negative while it is pulled down.
    double contentOffset() const { return _offset; }
    double maxContentOffset() const;
    void setContentOffset(double offset, bool animated = false);
    /// Scrolls as little as it takes to show a view that lies in the content.
    void reveal(const QWidget& view, bool animated = true);
    Signal<double> scrolled() const { return _scrolled; }
    Signal<Unit> dragBegan() const { return _dragBegan; }

    /// Pulling down beyond the header and letting go begins it.
    RefreshControl* refreshHeader() const { return _header; }
    void setRefreshHeader(std::unique_ptr<RefreshControl> header);
    /// The footer begins when the user scrolls to it, and never by itself. It hides while there is nothing above it.
    RefreshControl* loadMoreFooter() const { return _footer; }
    void setLoadMoreFooter(std::unique_ptr<RefreshControl> footer);

    bool beginDrag(QPointF direction) override;
    void dragBy(QPointF step) override;
    void endDrag(QPointF velocity) override;
    bool catchTouch() override;
    bool setFormProperty(const FormProperty& property) override;

protected:
    /// Measures the content anew, after it or the width changed.
    virtual void measureContent();
    /// Places the content for the present offset. It may correct the offset by returning a distance.
    virtual int placeContent();
    virtual int contentHeight() const { return _contentHeight; }
    virtual bool isEmpty() const { return false; }

    /// Places everything, and comes back from beyond the ends.
    virtual void contentChanged();
    bool event(QEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    QWidget* content() const;
    double minContentOffset() const;
    double clamped(double offset) const { return std::clamp(offset, minContentOffset(), maxContentOffset()); }
    void moveTo(double offset);
    void scrollByUser(double distance);
    void glide(double velocity);
    void bounceBack();
    void place();
    void flashIndicator();

    double _offset = 0;
    int _contentHeight = 0;
    bool _dragging = false;
    bool _gliding = false;
    /// The footer begins once for each time that the user comes to it, or to the place that a new page moved it to.
    bool _mayLoadMore = true;
    int _heightAtLastLoad = 0;
    View* _indicator;
    RefreshControl* _header = nullptr;
    RefreshControl* _footer = nullptr;
    Subject<double> _scrolled;
    Subject<> _dragBegan;
    Animation _motion;
    Disposable _indicatorTimer;
    DisposeBag _bag;
};

} // namespace mirovo
