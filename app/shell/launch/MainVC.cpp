#include "app/shell/launch/MainVC.h"

#include "app/data/ModelCenter.h"
#include "app/shell/bases/NibLoaderNavigationController.h"
#include "app/shell/bases/SegmentedController.h"
#include "app/shell/routes/Routes.h"
#include "app/ui/Screen.h"

namespace mirovo {

MIROVO_REGISTER(MainVC);

MainVC::MainVC() {
    const auto add = [this](const QString& root, const QString& title, const QString& icon) {
        addTab(std::make_shared<NibLoaderNavigationController>(root), title, icon, icon + "_selected");
    };
    add(route::Home::ScreenName, "首页", "tab_home");
    add(route::Discover::ScreenName, "发现", "tab_discover");
    add(route::PersonalCentre::ScreenName, "我的", "tab_mine");
}

MainVC* MainVC::installed() {
    return dynamic_cast<MainVC*>(keyWindow().rootViewController().get());
}

void MainVC::showMeetings() {
    stack(HomeTab).popToRootViewController(false);
    if (auto* home = dynamic_cast<SegmentedController*>(stack(HomeTab).viewControllers().front().get()))
        home->selectedSegmentValue(1);
    setSelectedIndex(HomeTab);
}

void MainVC::pushMessage() {
    setSelectedIndex(MineTab);
    stack(MineTab).popToRootViewController(false);
    const ScreenPtr messages = screenFor(route::Messages{});
    messages->setHidesBottomBarWhenPushed(true);
    stack(MineTab).pushViewController(messages);
    ModelCenter::sharedCenter().unreadMessagesSignal.send(0);
}

NavigationController& MainVC::stack(Tab tab) const {
    return static_cast<NavigationController&>(*viewControllers()[tab]);
}

} // namespace mirovo
