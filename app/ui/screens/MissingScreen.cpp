#include "app/ui/screens/MissingScreen.h"

#include "app/ui/pictures/Images.h"
#include "app/ui/screens/Window.h"
#include "app/ui/tables/EmptyView.h"

#include <QVBoxLayout>

namespace mirovo {

MissingScreen::MissingScreen(QString name) : _name(std::move(name)) {
    setTitle("敬请期待");
}

void MissingScreen::viewDidLoad() {
    view().setBackgroundColor(theme::Background);
    auto* column = new QVBoxLayout(&view());
    column->addWidget(
        new EmptyView({.text = "此页面暂未开放", .font = theme::font(16)}, imageNamed("item_coming_soon")), 1);

    // Presented without a bar, it would be a dead end.
    if (!parentViewController() && keyWindow().rootViewController().get() != this) {
        auto* close = new Button("关闭");
        close->setFixedHeight(2 * theme::RowHeight);
        close->tapped().subscribe(bag(), [this] { dismissViewController(); });
        column->addWidget(close);
    }
}

} // namespace mirovo
