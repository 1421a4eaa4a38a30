#pragma once

#include "app/ui/views/Animation.h"
#include "app/ui/views/Draggable.h"
#include "app/ui/views/View.h"

namespace mirovo {

/// A layer over the whole of a host view that comes and goes with an animation. The host owns it; it takes every touch
/// while it is there, and removes itself once it has gone.
class Overlay : public View, public Draggable {
public:
    /// From the moment that it is told to go, it is out of the way.
    bool isLeaving() const { return _leaving; }
    /// Escape does what a tap beside the overlay's panel does.
    virtual void cancel() { tapped({-1, -1}); }

    bool beginDrag(QPointF) override { return false; }
    void dragBy(QPointF) override {}
    void endDrag(QPointF) override {}

protected:
    explicit Overlay(MainQueue::Duration duration);

    /// Lies in `host`, hidden.
    void attach(QWidget& host);
    void appear(bool animated);
    void disappear(bool animated);

    /// From 0 (gone) to 1 (there).
    double presence() const { return _presence; }
    void setPresence(double presence);
    /// Places and fades the content for the present size and presence.
    virtual void arrange() = 0;
    /// A tap that no control in the overlay took.
    virtual void tapped(QPoint /*position*/) {}

    void resizeEvent(QResizeEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    MainQueue::Duration _duration;
    double _presence = 0;
    bool _leaving = false;
    Animation _animation;
};

} // namespace mirovo
