#include "app/ui/screens/DragRecognizer.h"

#include "app/base/Combine.h"

#include <QCoreApplication>
#include <QScopedValueRollback>
#include <QWindow>

namespace mirovo {

namespace {

constexpr double DragThreshold = 8;
constexpr double TapReach = 40;
constexpr qint64 VelocityWindowMs = 100;
/// Nothing waits any longer for a finger that rests, or whose release got lost.
constexpr auto LongestTap = 1s;

Draggable* draggable(QWidget* widget) {
    return dynamic_cast<Draggable*>(widget);
}

bool isPartOf(const QWidget* view, const QWidget* widget) {
    return view && widget && (widget == view || view->isAncestorOf(widget));
}

} // namespace

DragRecognizer::DragRecognizer(QWidget& window) : _window(window) {
    window.winId();
    window.windowHandle()->installEventFilter(this);
}

bool DragRecognizer::eventFilter(QObject*, QEvent* event) {
    const auto* mouse = dynamic_cast<QMouseEvent*>(event);
    if (!mouse || _cancelling)
        return false;
    if (event->type() == QEvent::MouseMove)
        return mouse->buttons().testFlag(Qt::LeftButton) && !_samples.empty() && move(mouse->position());
    // A double tap must not answer the alert that its first half brought up, nor reach what that half uncovered.
    if (mouse->button() == Qt::LeftButton && event->type() == QEvent::MouseButtonDblClick && !_pressedSameAgain)
        cancelPress();
    if (mouse->button() != Qt::LeftButton || event->type() == QEvent::MouseButtonDblClick)
        return _swallowing;
    return event->type() == QEvent::MouseButtonPress ? press(mouse->position()) : release();
}

bool DragRecognizer::press(QPointF position) {
    release();
    _start = position;
    _samples = {{MainQueue::now(), position}};
    _touched = _window.childAt(position.toPoint());
    _swallowing = isResting(_touched);
    _pressedSameAgain = std::exchange(_lastPressed, _touched) == _touched;
    for (QWidget* widget = _touched; widget; widget = widget->parentWidget())
        _swallowing |= draggable(widget) && draggable(widget)->catchTouch();
    return _swallowing;
}

bool DragRecognizer::move(QPointF position) {
    QPointF step = position - _samples.back().position;
    _samples.push_back({MainQueue::now(), position});
    while (_samples.size() > 2 && _samples.front().time.msecsTo(_samples.back().time) > VelocityWindowMs)
        _samples.pop_front();

    if (const QPointF way = position - _start; _touched && way.manhattanLength() >= DragThreshold) {
        offerDrag(std::abs(way.x()) > std::abs(way.y()) ? QPointF(way.x(), 0) : QPointF(0, way.y()));
        step = way;
    }
    // A swipe that nobody follows is no tap either. In a text it selects.
    const QWidget* focused = _window.focusWidget();
    const bool selects = focused && focused->testAttribute(Qt::WA_InputMethodEnabled);
    if (!_swallowing && !selects && (position - _start).manhattanLength() > TapReach)
        cancelPress();
    if (_dragged)
        draggable(_dragged)->dragBy(step);
    return _swallowing;
}

bool DragRecognizer::release() {
    if (QWidget* dragged = std::exchange(_dragged, nullptr))
        draggable(dragged)->endDrag(velocity());
    if (!std::exchange(_samples, {}).empty())
        endTap();
    if (std::exchange(_isStale, false) && !_swallowing)
        cancelPress();
    return std::exchange(_swallowing, false);
}

void DragRecognizer::dropStaleTaps(const QWidget& view) {
    if (!isPartOf(&view, _lastPressed))
        return;
    _isStale = !_samples.empty();
    // The second half of a double tap is not meant for what has taken the place either.
    _lastPressed = nullptr;
}

void DragRecognizer::ignoreNextTaps(const QWidget& view, MainQueue::Duration rest) {
    std::erase_if(_rests, [](const Rest& each) { return each.timer.isDisposed(); });
    _rests.push_back({&view, MainQueue::after(rest, [] {})});
}

bool DragRecognizer::isResting(const QWidget* widget) const {
    return std::ranges::any_of(
        _rests, [widget](const Rest& each) { return !each.timer.isDisposed() && isPartOf(each.view, widget); });
}

// In the next turn, when the widgets have had the release.
void DragRecognizer::endTap() {
    MainQueue::post(this, [this] { _tapEnds.send(); });
}

Signal<Unit> DragRecognizer::tapEnd() const {
    return Signal<Unit>::defer([this] {
        const bool isUnderWay = !_samples.empty() && !_swallowing && !_dragged;
        return isUnderWay ? merge(_tapEnds, MainQueue::interval(LongestTap).toUnit()).first() : Signal<Unit>::just({});
    });
}

void DragRecognizer::offerDrag(QPointF direction) {
    for (QWidget* widget = std::exchange(_touched, nullptr); widget; widget = widget->parentWidget()) {
        if (draggable(widget) && draggable(widget)->beginDrag(direction)) {
            _dragged = widget;
            endTap();
            if (!_swallowing)
                cancelPress();
            return;
        }
    }
}

void DragRecognizer::cancelPress() {
    _swallowing = true;
    const QScopedValueRollback cancelling(_cancelling, true);
    const QPointF farAway(-10000, -10000);
    QMouseEvent release(QEvent::MouseButtonRelease, farAway, _window.mapToGlobal(farAway), Qt::LeftButton, Qt::NoButton,
                        Qt::NoModifier);
    QCoreApplication::sendEvent(_window.windowHandle(), &release);
}

QPointF DragRecognizer::velocity() const {
    const qint64 span = _samples.front().time.msecsTo(_samples.back().time);
    const bool rested = _samples.back().time.msecsTo(MainQueue::now()) > VelocityWindowMs;
    return span <= 0 || rested ? QPointF() : (_samples.back().position - _samples.front().position) * 1000 / span;
}

} // namespace mirovo
