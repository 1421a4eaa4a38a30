#pragma once

#include "app/ui/containers/ContainerController.h"
#include "app/ui/containers/TabBar.h"

namespace mirovo {

/// Screens side by side behind a tab bar. A tap on the selected tab takes its navigation back to the root.
class TabBarController : public ContainerController {
public:
    TabBarController();

    /// The first tab is selected.
    void addTab(const ScreenPtr& screen, const QString& title, const QString& imageName,
                const QString& selectedImageName);
    const std::vector<ScreenPtr>& viewControllers() const { return childViewControllers(); }
    int selectedIndex() const { return _selectedIndex; }
    void setSelectedIndex(int index);
    TabBar& tabBar() { return *_tabBar; }
    /// The tab that shows already was tapped. Its navigation is still where it was.
    Signal<int> shownTabTapped() const { return _shownTabTapped; }

    /// Shows or hides the bar as the selected tab's stack asks.
    void updateTabBar(bool animated);

protected:
    void viewDidLoad() override;
    void viewDidLayoutSubviews() override;

private:
    QWidget& widgetOf(ViewController& screen) override;
    void placeTabBar(double hiddenShare);

    std::unique_ptr<TabBar> _tabBar;
    int _selectedIndex = 0;
    double _hiddenShare = 0;
    Animation _slide;
    Subject<int> _shownTabTapped;
};

} // namespace mirovo
