#include "app/ui/overlays/PopupMenu.h"

#include "app/ui/controls/Button.h"
#include "app/ui/overlays/ProgressHUD.h"
#include "app/ui/pictures/Images.h"

#include <QPointer>
#include <QVBoxLayout>

namespace mirovo {

namespace {

constexpr int Gap = 6;

} // namespace

PopupMenu::PopupMenu(QWidget& view, const QRect& rect, const QList<Item>& items, const Sink<int>& sink)
    : Overlay(200ms), _rect(rect), _sink(sink), _panel(makeDarkPanel(makeRows(items), Gap, this)) {
    attach(view);
    appear(true);
}

Signal<int> PopupMenu::ask(QWidget& view, const QRect& rect, const QList<Item>& items) {
    return Signal<int>([view = QPointer(&view), rect, items](const Sink<int>& sink) {
        if (!view)
            return sink.complete();
        sink.onDispose([menu = QPointer(new PopupMenu(*view, rect, items, sink))] {
            if (menu)
                menu->disappear(true);
        });
    });
}

QWidget* PopupMenu::makeRows(const QList<Item>& items) {
    auto* rows = new View;
    auto* column = new QVBoxLayout(rows);
    for (const Item& item : items) {
        auto* button = new Button(item.title);
        button->setImage(imageNamed(item.imageName));
        button->setTitleColor(theme::White);
        button->setContentAlignment(Qt::AlignLeft);
        button->setPadding(Gap);
        button->setFixedHeight(theme::RowHeight);
        button->tapped().subscribe(button, [this, index = column->count()] { _sink.succeed(index); });
        column->addWidget(button);
    }
    return rows;
}

void PopupMenu::arrange() {
    const QSize panel = darkPanelSize(*_panel, size());
    const auto within = [](int start, int length, int room) {
        return std::max(Gap, std::min(start, room - length - Gap));
    };
    const int below = _rect.bottom() + Gap;
    const int top = below + panel.height() + Gap <= height() ? below : _rect.top() - Gap - panel.height();
    _panel->setGeometry(within(_rect.center().x() - panel.width() / 2, panel.width(), width()),
                        within(top, panel.height(), height()), panel.width(), panel.height());
    _panel->setAlpha(presence());
}

void PopupMenu::tapped(QPoint position) {
    if (!_panel->geometry().contains(position))
        _sink.complete();
}

} // namespace mirovo
