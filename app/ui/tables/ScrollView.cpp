#include "app/ui/tables/ScrollView.h"

#include <QApplication>
#include <QWheelEvent>

#include <cmath>

namespace mirovo {

namespace {

constexpr double Resistance = 0.45;
constexpr double SlowestGlide = 60;
constexpr double FastestGlide = 6000;
constexpr double PointsPerWheelDegree = 4;

} // namespace

ScrollView::ScrollView(QWidget* parent) : View(parent), _indicator(new View(this)) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    _indicator->setBackgroundColor(QColor(0, 0, 0, 80));
    _indicator->Styled::setBorderRadius(1.5);
    _indicator->setAttribute(Qt::WA_TransparentForMouseEvents);
    _indicator->hide();

    const auto connection = connect(qApp, &QApplication::focusChanged, [this](QWidget*, QWidget* focused) {
        if (focused && isAncestorOf(focused))
            reveal(*focused);
    });
    _bag.add(Disposable([connection] { disconnect(connection); }));
}

double ScrollView::minContentOffset() const {
    return _header && _header->isRefreshing() ? -RefreshControl::ControlHeight : 0;
}

double ScrollView::maxContentOffset() const {
    return std::max(0, contentHeight() + (_footer && !isEmpty() ? RefreshControl::ControlHeight : 0) - height());
}

void ScrollView::setContentOffset(double offset, bool animated) {
    _motion.stop();
    _gliding = false;
    if (animated && isVisible() && clamped(offset) != _offset)
        _motion.start(
            _offset, clamped(offset), 300ms, [this](double step) { moveTo(step); }, [this] { bounceBack(); });
    else
        moveTo(clamped(offset));
}

void ScrollView::reveal(const QWidget& view, bool animated) {
    const int top = view.mapTo(this, QPoint()).y();
    const int distance = top < 0 ? top : std::min(top, std::max(0, top + view.height() - height()));
    if (distance != 0)
        setContentOffset(_offset + distance, animated);
}

void ScrollView::setRefreshHeader(std::unique_ptr<RefreshControl> header) {
    delete std::exchange(_header, header.release());
    _header->setParent(this);
    _header->stateChanges().subscribe(_bag, [this](RefreshControl::State state) {
        if (!_dragging)
            setContentOffset(state == RefreshControl::State::Refreshing ? minContentOffset() : _offset, true);
    });
    contentChanged();
}

void ScrollView::setLoadMoreFooter(std::unique_ptr<RefreshControl> footer) {
    delete std::exchange(_footer, footer.release());
    _footer->setParent(this);
    contentChanged();
}

bool ScrollView::beginDrag(QPointF direction) {
    if (direction.y() == 0)
        return false;
    _motion.stop();
    _dragging = _mayLoadMore = true;
    _dragBegan.send();
    return true;
}

void ScrollView::dragBy(QPointF step) {
    scrollByUser(-step.y() * (clamped(_offset - step.y()) == _offset - step.y() ? 1 : Resistance));
    if (_header)
        _header->setPulling(_offset < -RefreshControl::ControlHeight);
}

void ScrollView::endDrag(QPointF velocity) {
    _dragging = false;
    if (_header && _header->state() == RefreshControl::State::Pulling)
        _header->beginRefreshing();
    else if (clamped(_offset) == _offset && std::abs(velocity.y()) > SlowestGlide)
        glide(std::clamp(-velocity.y(), -FastestGlide, FastestGlide));
    else
        bounceBack();
}

bool ScrollView::catchTouch() {
    if (!_gliding)
        return false;
    setContentOffset(_offset);
    return true;
}

bool ScrollView::setFormProperty(const FormProperty& property) {
    return property.is("widgetResizable") || View::setFormProperty(property);
}

void ScrollView::measureContent() {
    _contentHeight = content() ? std::max(height(), fittingHeight(*content(), width())) : 0;
}

int ScrollView::placeContent() {
    if (QWidget* view = content())
        view->setGeometry(0, -qRound(_offset), width(), _contentHeight);
    return 0;
}

void ScrollView::contentChanged() {
    place();
    // Rows that this brings into sight are measured only now, and may turn out lower than guessed.
    while (!_dragging && !_motion.isRunning() && clamped(_offset) != _offset)
        moveTo(clamped(_offset));
}

bool ScrollView::event(QEvent* event) {
    const QEvent::Type type = event->type();
    if (type == QEvent::Resize || type == QEvent::LayoutRequest || type == QEvent::Show) {
        measureContent();
        contentChanged();
    }
    return View::event(event);
}

void ScrollView::wheelEvent(QWheelEvent* event) {
    const double distance =
        event->pixelDelta().isNull() ? event->angleDelta().y() / 8.0 * PointsPerWheelDegree : event->pixelDelta().y();
    _motion.stop();
    _gliding = false;
    // A list too short to leave its end can only be asked anew by another turn of the wheel.
    _mayLoadMore |= maxContentOffset() <= RefreshControl::ControlHeight;
    scrollByUser(clamped(_offset - distance) - _offset);
    event->setAccepted(maxContentOffset() > 0);
}

QWidget* ScrollView::content() const {
    for (QObject* child : children())
        if (child->isWidgetType() && child != _indicator && child != _header && child != _footer)
            return static_cast<QWidget*>(child);
    return nullptr;
}

void ScrollView::moveTo(double offset) {
    const bool moves = std::exchange(_offset, offset) != offset;
    place();
    if (moves)
        _scrolled.send(_offset);
}

void ScrollView::scrollByUser(double distance) {
    const auto seesFooter = [this] {
        return _offset >= std::max(0.0, maxContentOffset() - RefreshControl::ControlHeight);
    };
    _mayLoadMore |= !seesFooter() || contentHeight() != _heightAtLastLoad;
    moveTo(_offset + distance);
    flashIndicator();
    const bool isReady = _footer && !isEmpty() && _footer->state() == RefreshControl::State::Idle;
    if (isReady && distance >= 0 && seesFooter() && std::exchange(_mayLoadMore, false)) {
        _heightAtLastLoad = contentHeight();
        _footer->beginRefreshing();
    }
}

void ScrollView::glide(double velocity) {
    // A cubic curve starts at three times its mean speed.
    const auto duration = MainQueue::Duration(qRound(500 + std::abs(velocity) / 3));
    const double distance = velocity * double(duration.count()) / 1000 / 3;
    const auto step = [this, done = 0.0](double now) mutable {
        constexpr double Overshoot = 40;
        const double target = _offset + now - std::exchange(done, now);
        // Once the list barely moves, a touch is meant for what lies under it.
        _gliding = std::abs(target - _offset) > 2;
        if (target != _offset)
            scrollByUser(std::clamp(target, minContentOffset() - Overshoot, maxContentOffset() + Overshoot) - _offset);
        if (clamped(_offset) != _offset)
            bounceBack();
    };
    _motion.start(0, distance, duration, step, [this] { bounceBack(); });
}

void ScrollView::bounceBack() {
    setContentOffset(_offset, true);
}

void ScrollView::place() {
    _offset += placeContent();
    const int top = -qRound(_offset);
    if (_header) {
        _header->setGeometry(0, top - _header->height(), width(), _header->height());
        _header->show();
    }
    if (_footer) {
        _footer->setGeometry(0, top + contentHeight(), width(), _footer->height());
        _footer->setVisible(!isEmpty());
    }
    if (const double range = maxContentOffset(); range > 0) {
        const int length = std::max(30, int(height() * height() / (height() + range)));
        _indicator->setGeometry(width() - 6, 3 + int((height() - length - 6) * std::clamp(_offset / range, 0.0, 1.0)),
                                3, length);
    }
}

void ScrollView::flashIndicator() {
    _indicator->setVisible(maxContentOffset() > 0);
    _indicator->raise();
    _indicatorTimer = MainQueue::after(600ms, [this] { _indicator->hide(); });
}

} // namespace mirovo
