#include "app/ui/containers/NavigationController.h"

#include "app/ui/containers/ScreenPage.h"
#include "app/ui/containers/TabBarController.h"

namespace mirovo {

NavigationController::NavigationController(const ScreenPtr& root) {
    if (root)
        setViewControllers({root});
}

void NavigationController::pushViewController(const ScreenPtr& screen, bool animated) {
    if (!screen || indexOf(screen.get()) < viewControllers().size())
        return;
    std::vector<ScreenPtr> screens = viewControllers();
    screens.push_back(screen);
    replaceStack(std::move(screens), animated ? Stage::Motion::Push : Stage::Motion::None);
}

void NavigationController::popViewController(bool animated) {
    keepScreens(viewControllers().size() - 1, animated);
}

void NavigationController::popToRootViewController(bool animated) {
    keepScreens(1, animated);
}

bool NavigationController::hidesBottomBarUnder(const ViewController* screen) const {
    const auto& screens = viewControllers();
    for (std::size_t index = 1; index < screens.size() && index <= indexOf(screen); ++index)
        if (screens[index]->hidesBottomBarWhenPushed())
            return true;
    return false;
}

StatusBarStyle NavigationController::preferredStatusBarStyle() const {
    return topViewController() ? topViewController()->preferredStatusBarStyle() : statusBarStyle;
}

QWidget& NavigationController::widgetOf(ViewController& screen) {
    const std::size_t index = indexOf(&screen);
    const bool hasPrevious = index > 0 && index < viewControllers().size();
    screen.navigationBar().setPreviousBar(hasPrevious ? &viewControllers()[index - 1]->navigationBar() : nullptr);
    screen.page().setContent(screen.view(),
                             tabBarController() && !hidesBottomBarUnder(&screen) ? TabBar::BarHeight : 0);
    return screen.page();
}

void NavigationController::replaceStack(std::vector<ScreenPtr> screens, Stage::Motion motion) {
    const ScreenPtr top = screens.empty() ? nullptr : screens.back();
    setChildViewControllers(std::move(screens));
    showChild(top, motion);
    if (TabBarController* tabs = tabBarController())
        tabs->updateTabBar(motion != Stage::Motion::None);
}

void NavigationController::keepScreens(std::size_t count, bool animated) {
    if (const auto& screens = viewControllers(); count > 0 && count < screens.size())
        replaceStack({screens.begin(), screens.begin() + qsizetype(count)},
                     animated ? Stage::Motion::Pop : Stage::Motion::None);
}

std::size_t NavigationController::indexOf(const ViewController* screen) const {
    const auto& screens = viewControllers();
    return std::find_if(screens.begin(), screens.end(), [&](const ScreenPtr& each) { return each.get() == screen; }) -
           screens.begin();
}

} // namespace mirovo
