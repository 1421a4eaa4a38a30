#include "app/ui/containers/TabBar.h"

#include "app/ui/pictures/Images.h"

namespace mirovo {

TabBar::TabBar() {
    setBackgroundColor(QColor(0xFA, 0xFA, 0xFC));
}

void TabBar::addItem(const QString& title, const QString& imageName, const QString& selectedImageName) {
    constexpr QColor resting(0x8E, 0x8E, 0x93);
    const Item item{new Button(title, this), new Badge(this), new Badge(this)};
    item.button->setFontSize(10);
    item.button->setImagePlace(Button::ImagePlace::Top);
    item.button->setContentsMargins(0, 3, 0, 0);
    item.button->setTitleColor(resting);
    item.button->setTitleColor(theme::SelectedTab, Button::Selected);
    item.button->setImage(tinted(imageNamed(imageName), resting));
    item.button->setImage(tinted(imageNamed(selectedImageName), theme::SelectedTab), Button::Selected);
    item.button->tapped().subscribe(this, [this, index = int(_items.size())] { _itemTapped.send(index); });
    item.button->show();
    item.badge->hide();
    item.dot->hide();
    _items.push_back(item);
    arrange();
}

void TabBar::setSelectedIndex(int index) {
    for (int each = 0; const Item& item : _items)
        item.button->setSelected(each++ == index);
}

void TabBar::setBadgeValue(int index, const QString& value) {
    _items.at(index).badge->setValue(value);
    _items.at(index).badge->setVisible(!value.isEmpty());
}

void TabBar::paintEvent(QPaintEvent* event) {
    View::paintEvent(event);
    QPainter painter(this);
    drawHairline(painter, rect(), Qt::TopEdge, theme::Separator.darker(106));
}

void TabBar::resizeEvent(QResizeEvent*) {
    arrange();
}

void TabBar::arrange() {
    const int count = int(_items.size());
    for (int index = 0; index < count; ++index) {
        const Item& item = _items[index];
        item.button->setGeometry(width() * index / count, 0, width() / count, BarHeight);
        const int middle = item.button->geometry().center().x();
        item.badge->move(middle + 6, 2);
        item.dot->move(middle + 9, 4);
    }
}

} // namespace mirovo
