#include "app/discover/experts/TagPopoverView.h"

namespace mirovo {

namespace {

constexpr int Columns = 3;
constexpr int Gap = 10;
constexpr int ButtonHeight = 28;
constexpr int TopMargin = 20;

} // namespace

TagPopoverView::TagPopoverView(const QStringList& tags, int currentIndex)
    : Overlay(500ms), _currentIndex(currentIndex) {
    _tagView->setBackgroundColor(theme::White);
    for (const QString& tag : tags) {
        const int index = int(_buttons.size());
        auto* button = new Button(tag, _tagView);
        button->setStretchesBackground(true);
        button->setBackgroundImage(imageNamed("bg_focus"));
        button->setBackgroundImage(imageNamed("bg_rect"), Button::Selected);
        button->setTitleColor(theme::SecondaryText);
        button->setTitleColor(theme::White, Button::Selected);
        button->setSelected(index == currentIndex);
        button->tapped().subscribe(this, [this, index] { choose(index); });
        _buttons << button;
    }
}

void TagPopoverView::showToView(QWidget& view) {
    attach(view);
    appear(true);
}

void TagPopoverView::choose(int index) {
    for (qsizetype each = 0; each < _buttons.size(); ++each)
        _buttons[each]->setSelected(each == index);
    dismiss();
    _selected.send(index);
}

void TagPopoverView::arrange() {
    const int buttonWidth = (width() - 2 * theme::Margin - (Columns - 1) * Gap) / Columns;
    for (int index = 0; index < _buttons.size(); ++index)
        _buttons[index]->setGeometry(theme::Margin + index % Columns * (buttonWidth + Gap),
                                     TopMargin + index / Columns * (ButtonHeight + Gap), buttonWidth, ButtonHeight);
    const int gridHeight = _buttons.isEmpty() ? 0 : _buttons.last()->y() + ButtonHeight + TopMargin;
    _tagView->setGeometry(0, qRound(gridHeight * (presence() - 1)), width(), gridHeight);
    setBackgroundColor(QColor::fromRgbF(0, 0, 0, float(0.5 * presence())));
}

void TagPopoverView::tapped(QPoint position) {
    if (!_tagView->geometry().contains(position))
        choose(_currentIndex);
}

} // namespace mirovo
