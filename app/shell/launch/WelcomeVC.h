#pragma once

#include "app/ui/containers/PageController.h"

namespace mirovo {

/// The pages that the first start opens with.
class WelcomeVC : public ViewController {
public:
    WelcomeVC();

private:
    void viewDidLoad() override;
    ScreenPtr neighbour(const ScreenPtr& page, PageController::Direction direction) const;
    void markPage(const ScreenPtr& page);

    QList<ScreenPtr> _pages;
    Outlet<View> _pagesView{this, "pagesView"};
    Outlets<View> _dots{this, "dots"};
};

} // namespace mirovo
