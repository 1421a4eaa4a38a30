#pragma once

#include "app/shell/bases/NibLoaderNavigationController.h"

namespace mirovo {

/// The navigation of a tab: all that is pushed over its root hides the tab bar, and every push is animated.
class SBLoaderNavigationController : public NibLoaderNavigationController {
public:
    using NibLoaderNavigationController::NibLoaderNavigationController;

    void pushViewController(const ScreenPtr& screen, bool /*animated*/ = true) override {
        if (screen && !viewControllers().empty())
            screen->setHidesBottomBarWhenPushed(true);
        NavigationController::pushViewController(screen, true);
    }
};

} // namespace mirovo
