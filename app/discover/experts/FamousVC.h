#pragma once

#include "app/data/TradeSpecies.h"
#include "app/discover/experts/MenuView.h"
#include "app/discover/experts/TagPopoverView.h"
#include "app/ui/containers/PageController.h"

namespace mirovo {

/// The experts of one industry class: a page for the whole class, and one for each of its sub-classes.
class FamousVC : public ViewController {
public:
    explicit FamousVC(QString speciesId = {}, const QString& titleContent = {});

private:
    void viewDidLoad() override;
    void load();
    void setTradeSpecies(const TradeSpecies& species);
    void setCurrentIndex(int index);
    void showAllCategories(bool shown);

    Outlet<MenuView> _menuView{this, "menuView"};
    Outlet<View> _pagesView{this, "pagesView"};
    QString _speciesId;
    QStringList _menuList;
    QList<ScreenPtr> _pages;
    std::shared_ptr<PageController> _pageController;
    QPointer<TagPopoverView> _tagView;
    int _currentIndex = 0;
};

} // namespace mirovo
