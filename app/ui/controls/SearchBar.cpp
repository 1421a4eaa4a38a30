#include "app/ui/controls/SearchBar.h"

#include "app/ui/pictures/Images.h"
#include "app/ui/theme/Theme.h"

namespace mirovo {

namespace {

constexpr int barHeight = 32;

} // namespace

SearchBar::SearchBar(QWidget* parent) : TextField(parent) {
    setFixedHeight(barHeight);
    setFontSize(14);
    setBackgroundColor(theme::white);
    setBorderRadius(barHeight / 2.0);
    setContentsMargins(barHeight, 0, barHeight / 3, 0);
}

void SearchBar::paintEvent(QPaintEvent* event) {
    TextField::paintEvent(event);
    QPainter painter(this);
    drawImage(painter, {4, 0, barHeight, height()}, imageNamed("icn_search"), ContentMode::Center);
}

} // namespace mirovo
