#include "app/ui/controls/SegmentedControl.h"

namespace mirovo {

SegmentedControl::SegmentedControl(QWidget* parent) : View(parent) {
    setBackgroundColor(theme::White);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

QStringList SegmentedControl::sectionTitles() const {
    QStringList titles;
    for (const Button* segment : _segments)
        titles << segment->title();
    return titles;
}

void SegmentedControl::setSectionTitles(const QStringList& titles) {
    for (Button* old : std::exchange(_segments, {}))
        removeFromSuperview(*old);
    for (const QString& title : titles) {
        auto* segment = new Button(title, this);
        segment->tapped().subscribe(segment, [this, index = _segments.size()] {
            setSelectedIndex(index, true);
            _valueChanged.send(index);
        });
        segment->lower();
        segment->show();
        _segments << segment;
    }
    arrange();
}

void SegmentedControl::setLook(const Look& look) {
    _look = look;
    arrange();
}

void SegmentedControl::setSelectedIndex(qsizetype index, bool animated) {
    _selectedIndex = index;
    for (qsizetype each = 0; each < _segments.size(); ++each)
        _segments[each]->setSelected(each == index);

    const QRectF from = _indicator;
    const QRectF to = stripeUnder(index);
    _slide.stop();
    if (!animated || from.isEmpty() || to.isEmpty())
        return change(_indicator, to);
    _slide.start(0, 1, 200ms, [=, this](double share) {
        change(_indicator, QRectF(from.topLeft() * (1 - share) + to.topLeft() * share,
                                  from.size() * (1 - share) + to.size() * share));
    });
}

QRect SegmentedControl::segmentRect(qsizetype index) const {
    const qsizetype count = std::max<qsizetype>(_segments.size(), 1);
    return {QPoint(int(width() * index / count), 0), QPoint(int(width() * (index + 1) / count) - 1, height() - 1)};
}

bool SegmentedControl::setFormProperty(const FormProperty& property) {
    return property.set("sectionTitles", this, &SegmentedControl::setSectionTitles) || View::setFormProperty(property);
}

void SegmentedControl::paintEvent(QPaintEvent* event) {
    View::paintEvent(event);
    QPainter painter(this);
    if (backgroundColor().alpha() > 0)
        drawHairline(painter, rect(), Qt::BottomEdge, theme::Separator);
    painter.fillRect(_indicator, _look.indicatorColor);
}

void SegmentedControl::resizeEvent(QResizeEvent* event) {
    View::resizeEvent(event);
    arrange();
}

void SegmentedControl::arrange() {
    for (qsizetype index = 0; index < _segments.size(); ++index) {
        _segments[index]->setGeometry(segmentRect(index));
        _segments[index]->setFontSize(_look.fontSize);
        _segments[index]->setTitleColor(_look.titleColor);
        _segments[index]->setTitleColor(_look.selectedTitleColor, Button::Selected);
    }
    setSelectedIndex(_selectedIndex);
}

QRectF SegmentedControl::stripeUnder(qsizetype index) const {
    if (index < 0 || index >= _segments.size())
        return {};
    const QRectF segment = segmentRect(index);
    const double span = _look.textWidthStripe ? _segments[index]->sizeHint().width() : segment.width();
    return QRectF(segment.center().x() - span / 2 + _look.indicatorInsets.left(), height() - _look.indicatorHeight,
                  span - _look.indicatorInsets.right(), _look.indicatorHeight) &
           segment;
}

} // namespace mirovo
