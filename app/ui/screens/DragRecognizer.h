#pragma once

#include "app/base/MainQueue.h"
#include "app/base/Subject.h"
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

    /// See the functions of these names in `Window.h`.
    void dropStaleTaps(const QWidget& view);
    void ignoreNextTaps(const QWidget& view, MainQueue::Duration rest);
    Signal<Unit> tapEnd() const;

private:
    struct Sample {
        QDateTime time;
        QPointF position;
    };
    /// While the timer runs, the view takes no taps.
    struct Rest {
        QPointer<const QWidget> view;
        Disposable timer;
    };

    bool press(QPointF position);
    bool move(QPointF position);
    bool release();
    bool isResting(const QWidget* widget) const;
    void offerDrag(QPointF direction);
    void cancelPress();
    void endTap();
    QPointF velocity() const;

    QWidget& _window;
    QPointer<QWidget> _touched;
    QPointer<QWidget> _dragged;
    QPointer<QWidget> _lastPressed;
    bool _pressedSameAgain = false;
    /// The touch under way was meant for what has made way for something else.
    bool _isStale = false;
    std::vector<Rest> _rests;
    Subject<> _tapEnds;
    QPointF _start;
    std::deque<Sample> _samples;
    bool _swallowing = false;
    bool _cancelling = false;
};

} // namespace mirovo
