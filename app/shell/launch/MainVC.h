#pragma once

#include "app/ui/containers/TabBarController.h"

namespace mirovo {

/// The three tabs, each with its own stack of screens.
class MainVC : public TabBarController {
public:
    enum Tab { HomeTab, DiscoverTab, MineTab };

    MainVC();

    /// The window's root; null while that is the launch screen or the welcome pages.
    static MainVC* installed();

    /// The second segment of the home tab.
    void showMeetings();
    /// The list of messages, right above the personal centre.
    void pushMessage();

private:
    NavigationController& stack(Tab tab) const;
};

} // namespace mirovo
