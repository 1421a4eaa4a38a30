#include "app/ui/containers/TabBarController.h"

#include "app/ui/containers/NavigationController.h"
#include "app/ui/containers/ScreenPage.h"

namespace mirovo {

TabBarController::TabBarController() : _tabBar(std::make_unique<TabBar>()) {
    _tabBar->itemTapped().subscribe(bag(), [this](int index) {
        auto* navigation = dynamic_cast<NavigationController*>(shownViewController().get());
        if (index != _selectedIndex)
            return setSelectedIndex(index);
        _shownTabTapped.send(index);
        if (navigation)
            navigation->popToRootViewController();
    });
}

void TabBarController::addTab(const ScreenPtr& screen, const QString& title, const QString& imageName,
                              const QString& selectedImageName) {
    std::vector<ScreenPtr> screens = viewControllers();
    screens.push_back(screen);
    setChildViewControllers(std::move(screens));
    _tabBar->addItem(title, imageName, selectedImageName);
    setSelectedIndex(_selectedIndex);
}

void TabBarController::setSelectedIndex(int index) {
    if (index < 0 || index >= int(viewControllers().size()))
        return;
    _selectedIndex = index;
    _tabBar->setSelectedIndex(index);
    showChild(viewControllers()[index], Stage::Motion::None);
    updateTabBar(false);
}

void TabBarController::updateTabBar(bool animated) {
    const auto* navigation = dynamic_cast<NavigationController*>(shownViewController().get());
    const double target = navigation && navigation->hidesBottomBarUnder(navigation->topViewController().get());
    _slide.stop();
    if (animated && target != _hiddenShare)
        _slide.start(_hiddenShare, target, 250ms, [this](double share) { placeTabBar(share); });
    else
        placeTabBar(target);
}

void TabBarController::viewDidLoad() {
    ContainerController::viewDidLoad();
    _tabBar->setParent(&view());
    placeTabBar(_hiddenShare);
}

void TabBarController::viewDidLayoutSubviews() {
    placeTabBar(_hiddenShare);
}

QWidget& TabBarController::widgetOf(ViewController& screen) {
    if (dynamic_cast<NavigationController*>(&screen))
        return screen.view();
    screen.navigationBar().hide();
    screen.page().setContent(screen.view(), TabBar::BarHeight);
    return screen.page();
}

void TabBarController::placeTabBar(double hiddenShare) {
    _hiddenShare = hiddenShare;
    if (!isViewLoaded())
        return;
    _tabBar->setGeometry(0, view().height() - qRound(TabBar::BarHeight * (1 - hiddenShare)), view().width(),
                         TabBar::BarHeight);
    _tabBar->setVisible(hiddenShare < 1);
}

} // namespace mirovo
