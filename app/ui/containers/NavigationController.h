#pragma once

#include "app/ui/containers/ContainerController.h"
#include "app/ui/containers/NavigationBar.h"

namespace mirovo {

/// A stack of screens under a navigation bar. The stack changes at once; what shows follows, move by move.
class NavigationController : public ContainerController {
public:
    explicit NavigationController(const ScreenPtr& root = nullptr);

    /// The root comes first.
    const std::vector<ScreenPtr>& viewControllers() const { return childViewControllers(); }
    void setViewControllers(std::vector<ScreenPtr> screens) { replaceStack(std::move(screens), Stage::Motion::None); }
    ScreenPtr topViewController() const { return shownViewController(); }

    virtual void pushViewController(const ScreenPtr& screen, bool animated = true);
    /// The root is never popped.
    void popViewController(bool animated = true);
    void popToRootViewController(bool animated = true);

    /// Whether the tab bar is hidden under `screen`: by its own wish, or that of one between it and the root.
    bool hidesBottomBarUnder(const ViewController* screen) const;

    /// The app-wide style, for a container that shows no screen.
    static inline StatusBarStyle statusBarStyle = StatusBarStyle::Default;
    StatusBarStyle preferredStatusBarStyle() const override;

private:
    QWidget& widgetOf(ViewController& screen) override;
    void replaceStack(std::vector<ScreenPtr> screens, Stage::Motion motion);
    void keepScreens(std::size_t count, bool animated);
    std::size_t indexOf(const ViewController* screen) const;
};

} // namespace mirovo
