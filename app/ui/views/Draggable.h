#pragma once

#include <QPointF>

namespace mirovo {

/// A widget that follows a finger. A drag is offered to the touched widget, then to its ancestors; the first that
/// takes it gets the rest, and whatever was pressed is released without a tap.
class Draggable {
public:
    virtual ~Draggable() = default;

    /// `direction` is the way that the finger has come: along one axis only.
    virtual bool beginDrag(QPointF direction) = 0;
    virtual void dragBy(QPointF step) = 0;
    /// `velocity` is in points a second.
    virtual void endDrag(QPointF velocity) = 0;

    /// A finger came down on the widget or in it. True swallows the tap, as a list does that it has just stopped.
    virtual bool catchTouch() { return false; }
};

} // namespace mirovo
