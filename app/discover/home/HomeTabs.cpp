#include "app/base/Combine.h"
#include "app/shell/bases/SegmentedController.h"
#include "app/shell/routes/Slots.h"
#include "app/ui/Screen.h"
#include "app/ui/containers/TabBarController.h"

namespace mirovo {

namespace {

/// What the home and the discover tab share: two pages under the logo, the way to the search, and for an approved
/// host the way to a new topic.
class TwoPageTabVC : public SegmentedController {
protected:
    struct Segment {
        QString title;
        const char* screenName;
    };

    TwoPageTabVC(Segment first, Segment second) : _segments{std::move(first), std::move(second)} {}

    void viewDidLoad() override {
        SegmentedController::viewDidLoad();
        for (const Segment& segment : _segments)
            _pages.push_back(loadScreen(segment.screenName));
        navigationBar().setTitleView(makeLogo());
        navigationBar().addRightButton({}, "icn_bar_search", [this] { push(loadScreen("NewSearchVC")); });
        bindShareButton(navigationBar().addRightButton({}, "icn_bar_publish", [this] { doShare(); }));
    }

    void viewWillAppear() override {
        SegmentedController::viewWillAppear();
        segmentControl->setLook({.textWidthStripe = false});
    }

    const ScreenPtr& secondPage() const { return _pages[1]; }

private:
    QStringList titles() override { return {_segments[0].title, _segments[1].title}; }
    std::vector<ScreenPtr> subViewControllers() override { return _pages; }

    static QWidget* makeLogo() {
        auto* logo = new Button("Mirovo");
        logo->setImage(resizeWithinHeight(imageNamed("icn_logo"), 28));
        logo->setFont(theme::boldFont(19));
        logo->setTitleColor(theme::White);
        logo->setAttribute(Qt::WA_TransparentForMouseEvents);
        return logo;
    }

    void bindShareButton(Button& shareBtn) {
        const ModelCenter& center = ModelCenter::sharedCenter();
        merge(center.followLoginUser(&User::userType), center.followLoginUser(&User::sellerSuspend))
            .subscribe(bag(), [&center, &shareBtn] {
                shareBtn.setVisible(center.loginUser() && center.loginUser()->isApprovedHost());
            });
    }

    void doShare() {
        if (requireLogin(*this))
            open(*this, route::PublishTopic{});
    }

    std::array<Segment, 2> _segments;
    std::vector<ScreenPtr> _pages;
};

/// The home tab. Its red dots tell of purchases that the host hasn't seen among their meetings yet.
class IndexVC : public TwoPageTabVC {
public:
    IndexVC() : TwoPageTabVC({"为你精选", "RecommendVC"}, {"我的Mirovo", route::MyMeetings::ScreenName}) {}

private:
    void viewDidLoad() override {
        TwoPageTabVC::viewDidLoad();
        _unreadRedHost = new Badge(segmentControl);
        _unreadRedHost->setObjectName("unreadRedHost");
        _unreadRedHost->hide();
        viewDidLayoutSubviews();
        ModelCenter::sharedCenter().readRedDotSignal.subscribe(bag(), [this](bool isRead) {
            _unreadRedHost->setHidden(isRead);
            if (TabBarController* tabs = tabBarController())
                tabs->tabBar().setDotVisible(0, !isRead);
        });
        segmentControl->valueChanged().subscribe(bag(), [this] { refreshMeetings(); });
        if (const TabBarController* tabs = tabBarController())
            tabs->shownTabTapped().subscribe(bag(), [this] { refreshMeetings(); });
    }

    /// A dot may have come while the meetings show. Where they don't, it stays until they have been seen.
    void refreshMeetings() {
        if (secondPage()->appearance() == Appearance::Visible)
            ModelCenter::sharedCenter().refreshList.execute();
    }

    void viewDidLayoutSubviews() override {
        if (_unreadRedHost)
            _unreadRedHost->move(view().width() * 3 / 4 + 34, 10);
    }

    Badge* _unreadRedHost = nullptr;
};

class DiscoverVC : public TwoPageTabVC {
public:
    DiscoverVC() : TwoPageTabVC({"马上Mirovo", route::MeetNow::ScreenName}, {"广场动态", route::Feed::ScreenName}) {}
};

MIROVO_REGISTER(IndexVC);
MIROVO_REGISTER(DiscoverVC);

} // namespace

} // namespace mirovo
