#include "app/ui/pickers/PickerWheel.h"

#include <QMouseEvent>

#include <cmath>
#include <numbers>

namespace mirovo {

void PickerWheel::setTitles(const QStringList& titles) {
    _titles = titles;
    selectRow(_selectedRow, false);
}

void PickerWheel::selectRow(int row, bool animated) {
    _selectedRow = std::clamp(row, 0, std::max(0, int(_titles.size()) - 1));
    _turn.stop();
    if (animated && isVisible())
        _turn.start(_position, _selectedRow, 300ms, [this](double position) { change(_position, position); });
    else
        change(_position, double(_selectedRow));
}

bool PickerWheel::beginDrag(QPointF) {
    _turn.stop();
    return true;
}

void PickerWheel::dragBy(QPointF step) {
    change(_position, std::clamp(_position - step.y() / RowHeight, -1.0, double(_titles.size())));
}

void PickerWheel::endDrag(QPointF velocity) {
    constexpr double CoastSeconds = 0.18;
    choose(qRound(_position - velocity.y() * CoastSeconds / RowHeight));
}

void PickerWheel::paintEvent(QPaintEvent*) {
    constexpr int SideGap = 8;
    QPainter painter(this);
    painter.setFont(font());
    for (int row = std::max(0, int(_position) - 6); row < std::min(int(_titles.size()), int(_position) + 7); ++row) {
        const double away = row - _position;
        const double angle = away * RowHeight / radius();
        if (std::abs(angle) >= std::numbers::pi / 2 - 0.15)
            continue;
        painter.setTransform(
            QTransform::fromTranslate(0, height() / 2.0 + radius() * std::sin(angle)).scale(1, std::cos(angle)));
        painter.setPen(theme::PrimaryText);
        painter.setOpacity(std::abs(away) < 0.5 ? 1 : 0.5 * std::cos(angle));
        const QRectF line(SideGap, -RowHeight / 2.0 - 1, width() - 2 * SideGap, RowHeight);
        painter.drawText(line, int(_alignment | Qt::AlignVCenter) | Qt::TextSingleLine,
                         fontMetrics().elidedText(_titles[row], Qt::ElideRight, int(line.width())));
    }
}

void PickerWheel::wheelEvent(QWheelEvent* event) {
    _wheelAngle += event->angleDelta().y();
    if (const int rows = _wheelAngle / QWheelEvent::DefaultDeltasPerStep) {
        _wheelAngle %= QWheelEvent::DefaultDeltasPerStep;
        choose(_selectedRow - rows);
    }
}

void PickerWheel::mouseReleaseEvent(QMouseEvent* event) {
    if (!rect().contains(event->pos()))
        return;
    const double angle = std::asin(std::clamp((event->position().y() - height() / 2.0) / radius(), -1.0, 1.0));
    choose(qRound(_position + angle * radius() / RowHeight));
}

void PickerWheel::choose(int row) {
    const int before = _selectedRow;
    selectRow(row, true);
    if (_selectedRow != before)
        _rowSelected.send(_selectedRow);
}

} // namespace mirovo
