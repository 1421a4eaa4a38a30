#pragma once

#include "app/ui/containers/PageController.h"
#include "app/ui/controls/SegmentedControl.h"

#include <limits>

namespace mirovo {

/// Child screens as pages under a segmented control; a tap on a segment and a swipe both turn the page.
class SegmentedController : public ViewController {
public:
    static constexpr qsizetype NoPage = std::numeric_limits<qsizetype>::max();

    /// From the subclass's form. Without a form, the control lies above pages that fill the rest of the view.
    Outlet<SegmentedControl> segmentControl{this, "segmentControl", Outlet<SegmentedControl>::Optional};
    Outlet<View> contentView{this, "contentView", Outlet<View>::Optional};

    const std::shared_ptr<PageController>& pageController() const { return _pageController; }
    qsizetype currentIndex() const { return _currentIndex; }

    /// Selects a segment, and shows its page if it has one.
    void selectedSegmentValue(qsizetype index);

protected:
    virtual QStringList titles() { return {}; }
    /// The same screens each time, one for each title. Not asked before the first appearance.
    virtual std::vector<ScreenPtr> subViewControllers() { return {}; }

    /// Starts over with no page; for a subclass whose titles and pages have changed.
    void initPageViewController();
    /// Shows the first page, unless one shows.
    void refreshSegmented();

    void viewDidLoad() override;
    void viewWillAppear() override;

private:
    void showPage(qsizetype index);
    ScreenPtr pageAt(qsizetype index);
    std::optional<qsizetype> indexOf(const ScreenPtr& page);

    std::shared_ptr<PageController> _pageController;
    qsizetype _currentIndex = NoPage;
};

} // namespace mirovo
