#pragma once

#include "app/base/Disposable.h"
#include "app/ui/views/Draggable.h"

#include <QDateTime>
#include <QMouseEvent>
#include <QPointer>
#include <QWidget>

#include <deque>

namespace mirovo {

/// Watches the mouse in a window before any widget sees it, and turns it into the drags of `Draggable`.
class DragRecognizer : public QObject {
public:
    explicit DragRecognizer(QWidget& window);

    bool eventFilter(QObject* watched, QEvent* event) override;

    /// See the function of that name in `Window.h`.
    void dropStaleTaps(const QWidget& view);

private:
    struct Sample {
        QDateTime time;
        QPointF position;
    };

    bool press(QPointF position);
    bool move(QPointF position);
    bool release();
    void offerDrag(QPointF direction);
    void cancelPress();
    QPointF velocity() const;

    QWidget& _window;
    QPointer<QWidget> _touched;
    QPointer<QWidget> _dragged;
    QPointer<QWidget> _lastPressed;
    bool _pressedSameAgain = false;
    /// What the touch under way or the last tap came down on. Null after a drag.
    QPointer<QWidget> _tapped;
    /// The touch under way was meant for what has made way for something else.
    bool _isStale = false;
    /// While the time runs, the next tap is stale too, if it comes to the same place.
    QPointF _staleSpot;
    Disposable _staleTime;
    QPointF _start;
    std::deque<Sample> _samples;
    bool _swallowing = false;
    bool _cancelling = false;
};

} // namespace mirovo
