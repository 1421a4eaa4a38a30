#include "app/ui/controls/SearchBar.h"

#include "app/ui/pictures/Images.h"
#include "app/ui/theme/Theme.h"

namespace mirovo {

namespace {

constexpr int BarHeight = 32;

} // namespace

SearchBar::SearchBar(QWidget* parent) : TextField(parent) {
    setFixedHeight(BarHeight);
    setFontSize(14);
    setBackgroundColor(theme::White);
    setBorderRadius(BarHeight / 2.0);
    setContentsMargins(BarHeight, 0, BarHeight / 3, 0);
}

void SearchBar::paintEvent(QPaintEvent* event) {
    TextField::paintEvent(event);
    QPainter painter(this);
    drawImage(painter, {4, 0, BarHeight, height()}, imageNamed("icn_search"), ContentMode::Center);
}

} // namespace mirovo
