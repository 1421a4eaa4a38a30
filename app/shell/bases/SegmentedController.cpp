#include "app/shell/bases/SegmentedController.h"

#include <QVBoxLayout>

namespace mirovo {

void SegmentedController::viewDidLoad() {
    if (loadNibName().isEmpty()) {
        segmentControl.reset(new SegmentedControl);
        contentView.reset(new View);
        auto* column = new QVBoxLayout(&view());
        column->addWidget(segmentControl);
        column->addWidget(contentView, 1);
    } else if (!segmentControl || !contentView) {
        throw FormError(loadNibName() + ".ui: the outlet segmentControl or contentView is missing");
    }
    segmentControl->valueChanged().subscribe(bag(), [this](qsizetype index) { showPage(index); });
    initPageViewController();
}

void SegmentedController::viewWillAppear() {
    segmentControl->setLook({.textWidthStripe = true, .indicatorInsets = {-14, 0, -28, 0}});
    refreshSegmented();
}

void SegmentedController::initPageViewController() {
    if (_pageController) {
        _pageController->clear();
        removeChildViewController(_pageController);
    }
    _currentIndex = NoPage;
    _pageController = std::make_shared<PageController>([this](const ScreenPtr& page, PageController::Direction way) {
        const std::optional<qsizetype> index = indexOf(page);
        return index ? pageAt(*index + (way == PageController::Direction::Forward ? 1 : -1)) : nullptr;
    });
    _pageController->swipeFinished().subscribe(bag(), [this](const ScreenPtr& page) {
        if (const std::optional<qsizetype> index = indexOf(page)) {
            _currentIndex = *index;
            segmentControl->setSelectedIndex(*index, true);
        }
    });
    pinToEdges(_pageController->view(), *contentView);
    addChildViewController(_pageController);
    segmentControl->setSectionTitles(titles());
    segmentControl->setSelectedIndex(0);
}

void SegmentedController::refreshSegmented() {
    if (!_pageController->shownViewController())
        showPage(0);
}

void SegmentedController::selectedSegmentValue(qsizetype index) {
    view();
    segmentControl->setSelectedIndex(index, true);
    showPage(index);
}

void SegmentedController::showPage(qsizetype index) {
    const ScreenPtr page = pageAt(index);
    if (!page)
        return;
    const bool reverse = std::exchange(_currentIndex, index) >= index;
    _pageController->setViewController(
        page, reverse ? PageController::Direction::Reverse : PageController::Direction::Forward, true);
}

ScreenPtr SegmentedController::pageAt(qsizetype index) {
    const std::vector<ScreenPtr> pages = subViewControllers();
    return index >= 0 && index < std::ssize(pages) ? pages[index] : nullptr;
}

std::optional<qsizetype> SegmentedController::indexOf(const ScreenPtr& page) {
    const std::vector<ScreenPtr> pages = subViewControllers();
    const auto found = std::find(pages.begin(), pages.end(), page);
    return found == pages.end() ? std::nullopt : std::optional(found - pages.begin());
}

} // namespace mirovo
