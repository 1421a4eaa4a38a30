#include "app/ui/overlays/ShareSheet.h"

#include "app/ui/Controls.h"
#include "app/ui/pictures/Images.h"
#include "app/ui/screens/Window.h"

#include <QGridLayout>

namespace mirovo {

void ShareSheet::show(const QString& title, const QList<Item>& items) {
    auto* sheet = new ShareSheet(title, items);
    sheet->attach(keyWindow());
    sheet->appear(true);
}

ShareSheet::ShareSheet(const QString& title, const QList<Item>& items) : Overlay(260ms), _panel(new View(this)) {
    auto* heading = new Label(title, theme::font(), theme::SecondaryText);
    heading->setAlignment(Qt::AlignCenter);
    heading->setFixedHeight(theme::RowHeight);
    auto* cancel = new Button("取消");
    cancel->setFontSize(17);
    cancel->setFixedHeight(50);
    cancel->tapped().subscribe(this, [this] { disappear(true); });

    _panel->setBackgroundColor(theme::White);
    auto* column = new QVBoxLayout(_panel);
    column->addWidget(heading);
    column->addLayout(makeGrid(items));
    column->addWidget(new Hairline);
    column->addWidget(cancel);
}

QLayout* ShareSheet::makeGrid(const QList<Item>& items) {
    constexpr int PerLine = 5;
    auto* grid = new QGridLayout;
    grid->setContentsMargins(4, 4, 4, theme::Margin);
    grid->setVerticalSpacing(theme::Margin);
    for (int column = 0; column < PerLine; ++column)
        grid->setColumnStretch(column, 1);
    for (int index = 0; const Item& item : items) {
        auto* button = new Button(item.title);
        button->setImage(imageNamed(item.imageName));
        button->setImagePlace(Button::ImagePlace::Top);
        button->setFontSize(11);
        button->setTitleColor(theme::SecondaryText);
        button->tapped().subscribe(this, [this, action = item.action] {
            disappear(true);
            action();
        });
        grid->addWidget(button, index / PerLine, index % PerLine);
        ++index;
    }
    return grid;
}

void ShareSheet::arrange() {
    const int panelHeight = fittingHeight(*_panel, width());
    _panel->setGeometry(0, height() - qRound(panelHeight * presence()), width(), panelHeight);
    setBackgroundColor(QColor::fromRgbF(0, 0, 0, float(0.4 * presence())));
}

void ShareSheet::tapped(QPoint position) {
    if (!_panel->geometry().contains(position))
        disappear(true);
}

} // namespace mirovo
