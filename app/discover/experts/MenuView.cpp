#include "app/discover/experts/MenuView.h"

namespace mirovo {

MIROVO_REGISTER(MenuView);

MenuView::MenuView() {
    setBackgroundColor(theme::White);
    _titleLabel->setBackgroundColor(theme::White);
    _titleLabel->setTitleColor(theme::SecondaryText);
    _titleLabel->setContentAlignment(Qt::AlignLeft);
    _titleLabel->setPadding(theme::Margin);

    _rightButton->setTitleColor(theme::SecondaryText);
    _rightButton->setTitle("收起", Button::Selected);
    _rightButton->setImagePlace(Button::ImagePlace::Right);
    _rightButton->setImage(imageNamed("item_up").mirrored());
    _rightButton->setImage(imageNamed("item_up"), Button::Selected);
    _rightButton->tapped().subscribe(this, [this] {
        setExpanded(!_rightButton->isSelected());
        _moreClicks.send(_rightButton->isSelected());
    });
    setExpanded(false);
}

void MenuView::setLists(const QStringList& titles) {
    _scrollView->setLists(titles);
    arrange();
}

void MenuView::setExpanded(bool expanded) {
    _rightButton->setSelected(expanded);
    _titleLabel->setVisible(expanded);
}

void MenuView::arrange() {
    const int buttonWidth = _scrollView->needMore() ? 60 : 0;
    _scrollView->setGeometry(0, 0, width() - buttonWidth, height());
    _titleLabel->setGeometry(_scrollView->geometry());
    _rightButton->setGeometry(_scrollView->width(), 0, buttonWidth, height());
    _rightButton->setVisible(buttonWidth > 0);
}

} // namespace mirovo
