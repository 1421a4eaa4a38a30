#include "app/shell/bases/SBLoaderNavigationController.h"
#include "app/shell/bases/SegmentedController.h"
#include "tests/app/support/ScreenTest.h"

namespace mirovo {

namespace {

using testing::ElementsAre;

class Orders : public SegmentedController {
public:
    Orders() { setTitle("我的订单"); }

    void switchTo(const QStringList& titles) {
        _titles = titles;
        initPageViewController();
        refreshSegmented();
    }
    Appearance appearanceOf(int page) const { return _pages.at(page)->appearance(); }

private:
    QStringList titles() override { return _titles; }
    std::vector<ScreenPtr> subViewControllers() override { return {_pages.begin(), _pages.begin() + _titles.size()}; }
    void viewDidLoad() override {
        SegmentedController::viewDidLoad();
        for (const char* name : {"一", "二", "三"}) {
            _pages.push_back(std::make_shared<ViewController>());
            auto* button = new Button(name);
            button->tapped().subscribe(bag(), [] { ADD_FAILURE() << "a swipe is no tap"; });
            pinToEdges(*button, _pages.back()->view());
        }
    }

    QStringList _titles{"待见", "已见", "已取消"};
    std::vector<ScreenPtr> _pages;
};

class Segments : public ScreenTest {
protected:
    void expectPage(qsizetype index) {
        EXPECT_EQ(user.texts().last(), QStringList({"一", "二", "三"})[index]);
        EXPECT_EQ(orders->currentIndex(), index);
        EXPECT_EQ(orders->segmentControl->selectedIndex(), index);
        for (int page = 0; page < 3; ++page)
            EXPECT_EQ(orders->appearanceOf(page), page == index ? Appearance::Visible : Appearance::Hidden);
    }

    std::shared_ptr<Orders> orders = show<Orders>();
};

TEST_F(Segments, TheControlAndThePagesFollowEachOther) {
    expectPage(0);
    user.swipeRight();
    expectPage(0);
    user.swipeLeft();
    expectPage(1);
    shot("segments");
    EXPECT_EQ(orders->segmentControl->indicatorRect().width(), user.find("已见").sizeHint().width() + 28);

    user.drag({300, 300}, {-90, 0});
    expectPage(1);
    user.drag({300, 300}, {-90, 0}, true);
    expectPage(2);
    user.tap("待见");
    user.tap("待见");
    expectPage(0);
}

TEST_F(Segments, ThePageStaysThroughAPushAndAnIndexWithoutAPage) {
    orders->selectedSegmentValue(1);
    orders->push(std::make_shared<ViewController>());
    user.settle();
    EXPECT_EQ(orders->appearanceOf(1), Appearance::Hidden);
    user.back();
    expectPage(1);

    orders->selectedSegmentValue(7);
    EXPECT_TRUE(user.sees("二"));
    EXPECT_EQ(orders->segmentControl->selectedIndex(), 7);
    EXPECT_EQ(orders->currentIndex(), 1);
}

TEST_F(Segments, NewTitlesStartOverFromTheFirstPage) {
    orders->switchTo({"待确认", "已完成"});
    expectPage(0);
    user.swipeLeft();
    user.swipeLeft();
    expectPage(1);
    EXPECT_THAT(user.texts(), ElementsAre("我的订单", "待确认", "已完成", "二"));
    EXPECT_EQ(orders->childViewControllers().size(), 1u);

    orders->switchTo({});
    EXPECT_EQ(orders->currentIndex(), SegmentedController::NoPage);
    EXPECT_THAT(user.texts(), ElementsAre("我的订单"));
}

class LoaderNavigation : public ScreenTest {};

TEST_F(LoaderNavigation, HidesTheTabBarOverItsRootAndAlwaysAnimates) {
    EXPECT_EQ(NibLoaderNavigationController("AboutUsVC").viewControllers().size(), 1u);
    const auto navigation = std::make_shared<SBLoaderNavigationController>("");
    window.setRootViewController(navigation);
    const auto root = std::make_shared<ViewController>();
    const auto next = std::make_shared<ViewController>();
    navigation->pushViewController(root);
    navigation->pushViewController(next, false);
    EXPECT_FALSE(root->hidesBottomBarWhenPushed());
    EXPECT_TRUE(next->hidesBottomBarWhenPushed());
    EXPECT_EQ(next->appearance(), Appearance::Appearing);
}

} // namespace

} // namespace mirovo
