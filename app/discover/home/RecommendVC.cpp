#include "app/data/Focus.h"
#include "app/data/Topic.h"
#include "app/data/TradeSpecies.h"
#include "app/discover/experts/FamousVC.h"
#include "app/shell/bases/PagedListVC.h"
#include "app/shell/platform/WebViewController.h"
#include "app/shell/routes/Slots.h"
#include "app/ui/controls/Carousel.h"
#include "app/ui/controls/PageControl.h"

namespace mirovo {

namespace {

enum class BannerType { Activity = 1, Topic = 2, UserPage = 3, WebPage = 4 };

/// The recommended topics, under the banners and the industry classes.
class RecommendVC : public PagedListVC<Topic> {
public:
    RecommendVC()
        : PagedListVC({.cellNib = "TopicCell",
                       .estimatedRowHeight = 170,
                       .headerHeight = 5,
                       .isFedByOthers = true,
                       .idOf = [](const Topic& topic) { return topic.topicId(); }}) {
        action("doFamous:", &RecommendVC::doFamous);
    }

private:
    Signal<Refs<Topic>> loadPage(int number) override {
        if (number == 1) {
            loadBanners();
            loadMissingClasses();
        }
        return Topic::recommendTopicsWithPageNum(number);
    }

    void viewDidLoad() override {
        PagedListVC::viewDidLoad();
        tableView->setTableHeaderView(_headerView);
        onRowTap([this](const Ref<Topic>& topic) { open(*this, route::TopicDetail{topic}); });
        _imagePlayerView->scrolledToIndex().subscribe(bag(), [this](int index) { markBanner(index); });
        _imagePlayerView->itemSelected().subscribe(bag(), [this](int index) { openBanner(*_focusList[index]); });
        reloadOnReturn();
    }

    void viewWillAppear() override {
        if (_focusList.empty())
            loadBanners();
        loadMissingClasses();
    }

    void loadBanners() {
        if (_focusLoad.isDisposed())
            _focusLoad = afterTap(Focus::focus()).listen([this](const Refs<Focus>& banners) { setFocusList(banners); });
    }

    void loadMissingClasses() {
        if (_tradeList.empty() && _tradeLoad.isDisposed())
            _tradeLoad = TradeSpecies::tradeBaseList().listen(
                [this](const Refs<TradeSpecies>& classes) { setTradeList(classes); });
    }

    void setFocusList(const Refs<Focus>& banners) {
        _focusList = banners;
        QStringList urls;
        for (const Ref<Focus>& banner : banners)
            urls << banner->photoUrl();
        // The same pictures go on from the one that shows.
        if (std::exchange(_bannerUrls, urls) != urls) {
            _imagePlayerView->setImageUrls(urls);
            _pageControl->setNumberOfPages(int(banners.size()));
        }
        markBanner(_imagePlayerView->currentIndex());
    }

    void markBanner(int index) {
        _titleLabel->setText(_focusList.empty() ? QString() : _focusList[index]->title());
        _pageControl->setCurrentPage(index);
    }

    void openBanner(const Focus& banner) {
        switch (BannerType(banner.type().toInt())) {
        case BannerType::Activity:
            return open(*this, route::ActivityDetail{banner.link()});
        case BannerType::Topic:
            return open(*this, route::TopicDetail{topicWithId(banner.link())});
        case BannerType::UserPage:
            return open(*this, route::UserPage{banner.link()});
        case BannerType::WebPage:
            const auto page = loadFromNibFile<WebViewController>(QUrl(banner.link()));
            page->setTitle(banner.title());
            return pushHidingTabBar(page);
        }
    }

    void setTradeList(const Refs<TradeSpecies>& classes) {
        _tradeList = classes;
        for (int index = 0; index < std::min(_nameLabels.size(), int(classes.size())); ++index) {
            _tradeIcons[index]->setImageWithUrl(classes[index]->iconUrl(), "item_topic_default");
            _nameLabels[index]->setText(classes[index]->name());
        }
    }

    void doFamous(Button& sender) {
        if (sender.tag() >= std::ssize(_tradeList))
            return Alert::show("温馨提示", "该行家分类暂未更新，敬请稍后", "好的");
        const TradeSpecies& species = *_tradeList[sender.tag()];
        pushHidingTabBar(loadFromNibFile<FamousVC>(species.speciesId(), species.name()));
    }

    Outlet<View> _headerView{this, "headerView"};
    Outlet<Carousel> _imagePlayerView{this, "imagePlayerView"};
    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<PageControl> _pageControl{this, "pageControl"};
    Outlets<ImageView> _tradeIcons{this, "tradeIcons"};
    Outlets<Label> _nameLabels{this, "nameLabels"};
    Refs<Focus> _focusList;
    QStringList _bannerUrls;
    Refs<TradeSpecies> _tradeList;
    Disposable _focusLoad;
    Disposable _tradeLoad;
};

MIROVO_REGISTER(RecommendVC);

} // namespace

} // namespace mirovo
