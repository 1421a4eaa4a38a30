#include "app/discover/experts/FamousVC.h"

#include "app/data/Trade.h"
#include "app/shell/bases/PagedListVC.h"
#include "app/shell/rows/ItemCell.h"

namespace mirovo {

MIROVO_REGISTER(FamousVC);

namespace {

Refs<User> expertsIn(const Trade::Listing& listing) {
    Refs<User> experts;
    for (const Ref<Trade>& trade : listing.second)
        if (trade->user())
            experts.push_back(trade->user());
    return experts;
}

/// The experts of one class or sub-class.
class FamousListVC : public PagedListVC<User> {
public:
    explicit FamousListVC(QString speciesId)
        : PagedListVC({.cellNib = "RecommendCell", .emptyText = "这个分类还没有Tavren", .hasSeparators = true}),
          _speciesId(std::move(speciesId)) {}

private:
    Signal<Refs<User>> loadPage(int number) override {
        return Trade::tradeSpecies(_speciesId.toLongLong(), number).map(&expertsIn);
    }

    QString _speciesId;
};

} // namespace

FamousVC::FamousVC(QString speciesId, const QString& titleContent) : _speciesId(std::move(speciesId)) {
    setTitle(titleContent);
}

void FamousVC::viewDidLoad() {
    _pageController = std::make_shared<PageController>([this](const ScreenPtr& page, PageController::Direction way) {
        return _pages.value(_pages.indexOf(page) + (way == PageController::Direction::Forward ? 1 : -1));
    });
    pinToEdges(_pageController->view(), *_pagesView);
    addChildViewController(_pageController);
    _pageController->swipeFinished().subscribe(
        bag(), [this](const ScreenPtr& page) { setCurrentIndex(int(_pages.indexOf(page))); });
    _menuView->selectedObj().subscribe(bag(), [this](int index) { setCurrentIndex(index); });
    _menuView->moreClickObj().subscribe(bag(), [this](bool expanded) { showAllCategories(expanded); });
    load();
}

void FamousVC::load() {
    const auto failed = [this](const Error& error) {
        Alert::show("获取出错", error, "确认");
        pinToEdges(*EmptyView::failure([this] { load(); }, error).release(), *_pagesView);
    };
    for (QObject* child : _pagesView->children())
        if (auto* failure = dynamic_cast<EmptyView*>(child))
            removeFromSuperview(*failure);
    whileLoading(Trade::tradeSpecies(_speciesId.toLongLong(), 1))
        .subscribe(
            bag(), [this](const Trade::Listing& listing) { setTradeSpecies(orEmpty(listing.first)); }, failed);
}

void FamousVC::setTradeSpecies(const TradeSpecies& species) {
    _menuList = {"全部"};
    _pages = {loadFromNibFile<FamousListVC>(_speciesId)};
    for (const Ref<TradeSpecies>& subClass : species.speciesList()) {
        _menuList << subClass->name();
        _pages << loadFromNibFile<FamousListVC>(subClass->speciesId());
    }
    _menuView->setLists(_menuList);
    _pageController->setViewController(_pages.first(), PageController::Direction::Forward, false);
}

void FamousVC::setCurrentIndex(int index) {
    if (std::exchange(_currentIndex, index) == index)
        return;
    _menuView->setCurrentIndex(index);
    if (_pageController->shownViewController() != _pages[index])
        _pageController->setViewController(_pages[index], PageController::Direction::Forward, false);
}

void FamousVC::showAllCategories(bool shown) {
    if (_tagView)
        _tagView->dismiss();
    if (!shown)
        return;
    _tagView = new TagPopoverView(_menuList, _currentIndex);
    _tagView->selectedObj().subscribe(bag(), [this](int index) {
        setCurrentIndex(index);
        _menuView->setExpanded(false);
    });
    _tagView->showToView(*_pagesView);
}

} // namespace mirovo
