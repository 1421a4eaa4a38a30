#include "app/shell/people/IconsView.h"

#include "app/ui/Screen.h"

namespace mirovo {

MIROVO_REGISTER(IconsView);

namespace {

constexpr int IconSize = 25;
constexpr int IconPitch = 32;

} // namespace

void IconsView::updateViewWithArray(const Refs<User>& users) {
    for (QWidget* icon : std::exchange(_icons, {}))
        removeFromSuperview(*icon);
    for (const Ref<User>& user : users)
        _icons << makeIcon(*user, int(_icons.size()));
    showWhatFits();
}

QWidget* IconsView::makeIcon(const User& user, int index) {
    auto* icon = new View(this);
    icon->setGeometry(index * IconPitch, 0, IconSize + 1, IconSize + 1);
    auto* avatar = new Button(icon);
    avatar->setObjectName("participant");
    avatar->resize(IconSize, IconSize);
    avatar->setBorderRadius(IconSize / 2.0);
    avatar->setBackgroundColor(theme::Background);
    avatar->setBackgroundImageWithUrl(user.avatar(), {});
    avatar->tapped().subscribe(avatar, [this, index] { configBlock(index); });
    if (user.isApprovedHost()) {
        auto* badge = new ImageView(icon);
        badge->setGeometry(16, 16, 10, 10);
        badge->setImageNamed("item_vip_min");
        badge->setAttribute(Qt::WA_TransparentForMouseEvents);
    }
    return icon;
}

void IconsView::showWhatFits() {
    for (qsizetype index = 0; index < _icons.size(); ++index)
        _icons[index]->setVisible(index < width() / IconPitch);
}

} // namespace mirovo
