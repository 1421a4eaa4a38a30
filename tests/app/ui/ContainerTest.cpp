#include "app/ui/containers/TabBarController.h"
#include "app/ui/screens/KeyboardUtil.h"
#include "tests/app/support/ScreenTest.h"

#include <QCoreApplication>
#include <QDialog>
#include <QScopedValueRollback>
#include <QWindow>

namespace mirovo {

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// Writes its life into a journal.
class Page : public ViewController {
public:
    Page(QString name, QStringList& journal) : _journal(journal) { setTitle(name); }

    std::function<void()> onWillAppear = [] {};

private:
    void note(const char* event) { _journal << title() + ' ' + event; }
    void viewDidLoad() override { note("load"); }
    void viewWillAppear() override {
        note("will+");
        onWillAppear();
    }
    void viewDidAppear() override { note("did+"); }
    void viewWillDisappear() override { note("will-"); }
    void viewDidDisappear() override { note("did-"); }

    QStringList& _journal;
};

struct Journal {
    QStringList journal;
};

class Containers : protected Journal, public ScreenTest {
protected:
    std::shared_ptr<Page> page(const QString& name) { return std::make_shared<Page>(name, journal); }
    QString events() {
        user.settle();
        return std::exchange(journal, {}).join(", ");
    }
};

TEST_F(Containers, TheMousesBackButtonDoesWhatTheBackButtonDoes) {
    const auto a = show<Page>("A", journal);
    const auto b = page("B");
    a->push(b);
    b->push(page("C"));
    const auto pressBack = [this] {
        QMouseEvent press(QEvent::MouseButtonPress, {100, 300}, {100, 300}, Qt::BackButton, Qt::BackButton, {});
        QCoreApplication::sendEvent(window.windowHandle(), &press);
        user.settle();
    };
    Alert::show("?", "", "OK");
    user.settle();
    pressBack();
    user.answer("OK");
    pressBack();
    EXPECT_EQ(window.visibleViewController(), b);

    b->navigationBar().setLeftButton("Cancel", {}, [this] { journal = {"cancel"}; });
    pressBack();
    EXPECT_EQ(events(), "cancel");
}

TEST_F(Containers, EscapeEndsTheEditingOfAFieldAndStaysOnTheScreen) {
    const auto b = page("B");
    show<Page>("A", journal)->push(b);
    user.settle();
    auto* field = new TextField(&b->view());
    field->setText("text");
    field->show();
    field->setFocus(Qt::TabFocusReason);
    EXPECT_FALSE(field->hasSelectedText());

    user.press(Qt::Key_Escape);
    EXPECT_FALSE(field->hasFocus());
    EXPECT_EQ(window.visibleViewController(), b);
}

/// Holds a text that the user has written.
class Form : public ViewController {
public:
    bool isChanged = true;

private:
    bool hasUnsavedChanges() const override { return isChanged; }
};

TEST_F(Containers, ClosingTheWindowAsksBeforeATextIsLost) {
    const auto form = show<Form>();
    form->push(page("over the form"));
    user.settle();
    const Question::Texts question{"温馨提示", "内容还没有提交，确定要离开吗？", "继续填写", {"离开"}};

    EXPECT_FALSE(window.close());
    EXPECT_EQ(user.question(), question);
    user.answer("继续填写");
    EXPECT_FALSE(window.close()) << "it must ask each time";
    user.answer("离开");
    EXPECT_FALSE(window.isVisible());
}

TEST_F(Containers, WhoeverHasSeenTheQuestionClosesTheWindowWithAnotherTry) {
    const auto form = show<Form>();
    Alert::show("Not sent", "", "OK");
    EXPECT_FALSE(window.close());
    EXPECT_FALSE(window.close()) << "the question waits behind the alert";
    user.answer("OK");
    EXPECT_TRUE(user.question());
    EXPECT_TRUE(window.close());

    window.show();
    user.answer("继续填写");
    EXPECT_FALSE(user.question()) << "asked twice";
    form->isChanged = false;
    EXPECT_TRUE(window.close());
}

TEST_F(Containers, TheEndOfTheSessionIsNotHeldUpByAText) {
    show<Form>();
    QEvent quit(QEvent::Quit);
    QCoreApplication::sendEvent(qApp, &quit);
    EXPECT_FALSE(window.isVisible());
}

TEST_F(Containers, TheWindowStillAsksAfterASessionsEndThatAnotherWindowHasRefused) {
    show<Form>();
    // Qt closes a modal window first.
    struct : QDialog {
        void closeEvent(QCloseEvent* event) override { event->ignore(); }
    } stubborn;
    stubborn.setModal(true);
    stubborn.show();
    QEvent quit(QEvent::Quit);
    QCoreApplication::sendEvent(qApp, &quit);
    ASSERT_TRUE(window.isVisible());
    stubborn.hide();
    user.settle();

    EXPECT_FALSE(window.close());
    EXPECT_TRUE(user.question());
}

TEST_F(Containers, PushAndPopReachScreensAndTheirChildrenInOrder) {
    const auto a = show<Page>("A", journal);
    a->addChildViewController(page("a"));
    EXPECT_EQ(events(), "A load, A will+, A did+, a load, a will+, a did+");

    std::weak_ptr<Page> pushed;
    bool subscriptionEnded = false;
    {
        const auto b = page("B");
        b->addDisposable(Disposable([&] { subscriptionEnded = true; }));
        pushed = b;
        a->push(b);
    }
    EXPECT_EQ(journal.join(", "), "B load, A will-, a will-, B will+");
    journal.clear();
    EXPECT_EQ(events(), "A did-, a did-, B did+");

    a->popSelf();
    EXPECT_EQ(user.screenName(), "Page");
    EXPECT_FALSE(subscriptionEnded);
    user.back();
    EXPECT_EQ(events(), "B will-, A will+, a will+, B did-, A did+, a did+");
    EXPECT_TRUE(pushed.expired());
    EXPECT_TRUE(subscriptionEnded);
    EXPECT_THROW(user.back(), DriverError);
}

TEST_F(Containers, APresentationDuringADismissalFollowsIt) {
    const auto root = show<Page>("R", journal);
    const auto login = page("L");
    root->presentViewController(std::make_shared<NavigationController>(login));
    events();

    login->dismissViewController(true, [this] { journal << "dismissed"; });
    root->presentViewController(page("P"), true, [this] { journal << "presented"; });
    login->dismissViewController();
    EXPECT_EQ(events(),
              "L will-, R will+, L did-, R did+, dismissed, P load, R will-, P will+, R did-, P did+, presented");

    root->dismissViewController(false);
    EXPECT_EQ(window.presentedViewController(), nullptr);
    EXPECT_EQ(events(), "P will-, R will+, P did-, R did+");
}

TEST_F(Containers, AScreenMayLeaveWhileItAppears) {
    const auto a = show<Page>("A", journal);
    const auto b = page("B");
    b->onWillAppear = [&] { b->popSelf(); };
    events();
    a->push(b);
    EXPECT_EQ(events(), "B load, A will-, B will+, A did-, B did+, B will-, A will+, B did-, A did+");
    EXPECT_THAT(user.texts(), ElementsAre("A"));
}

TEST_F(Containers, TabsLoadOnDemandAndTheirBarGivesWayToPushedScreens) {
    const auto tabs = std::make_shared<TabBarController>();
    const auto mine = page("个人中心");
    tabs->addTab(std::make_shared<NavigationController>(page("推荐")), "首页", "tab_home", "tab_home_selected");
    tabs->addTab(page("动态"), "发现", "tab_discover", "tab_discover_selected");
    tabs->addTab(std::make_shared<NavigationController>(mine), "我的", "tab_mine", "tab_mine_selected");
    tabs->tabBar().setBadgeValue(2, "12");
    tabs->tabBar().setDotVisible(0, true);
    window.setRootViewController(tabs);
    EXPECT_EQ(events(), "推荐 load, 推荐 will+, 推荐 did+");

    user.tap("我的");
    EXPECT_EQ(events(), "推荐 will-, 个人中心 load, 个人中心 will+, 推荐 did-, 个人中心 did+");
    EXPECT_EQ(mine->view().height(), 667 - 64 - 49);
    EXPECT_TRUE(user.sees("12"));
    shot("tabs");

    const auto settings = page("设置");
    settings->setHidesBottomBarWhenPushed(true);
    mine->push(settings);
    settings->push(page("关于"));
    EXPECT_THAT(user.texts(), ElementsAre("关于"));
    EXPECT_EQ(settings->view().height(), 667 - 64);
    mine->navigationController()->popToRootViewController(false);

    mine->push(page("订单"));
    user.tap("我的");
    EXPECT_EQ(window.visibleViewController(), mine);
}

TEST_F(Containers, AListAboveTheWindowsOwnBarIsWhereItWasWhenItComesBack) {
    const auto list = page("A");
    const auto tabs = std::make_shared<TabBarController>();
    tabs->addTab(std::make_shared<NavigationController>(list), "1", {}, {});
    window.setRootViewController(tabs);
    window.setBottomInset(2 * TabBar::BarHeight);
    auto* scrollView = new ScrollView;
    (new View(scrollView))->setMinimumHeight(window.height());
    pinToEdges(*scrollView, list->view());
    user.scrollToEnd();
    const double offset = scrollView->contentOffset();
    EXPECT_GT(offset, TabBar::BarHeight);

    list->pushHidingTabBar(page("B"));
    user.back();
    EXPECT_EQ(scrollView->contentOffset(), offset);
}

TEST_F(Containers, APageMayDropRowsWhenTheWindowsOwnBarTakesItsRoom) {
    struct Rows : View {
        void resizeEvent(QResizeEvent*) override { qDeleteAll(findChildren<QWidget*>(Qt::FindDirectChildrenOnly)); }
    };
    const auto list = page("A");
    window.setRootViewController(std::make_shared<NavigationController>(list));
    auto* rows = new Rows;
    pinToEdges(*rows, list->view());
    user.settle();
    for (int row = 0; row < 20; ++row)
        new View(rows);
    window.setBottomInset(TabBar::BarHeight);
    user.settle();
    EXPECT_TRUE(rows->findChildren<QWidget*>().isEmpty());
}

TEST_F(Containers, EachScreenHasItsOwnBar) {
    const auto a = show<Page>("A", journal);
    const auto b = page("一个非常非常非常非常非常非常非常长的标题");
    EXPECT_EQ(b->navigationBarBackgroundView(), nullptr);
    int saves = 0;
    Button& save = b->navigationBar().addRightButton("保存", {}, [&] { ++saves; });
    a->push(b);
    user.tap("保存");
    EXPECT_EQ(saves, 1);
    EXPECT_LE(user.find(b->title()).geometry().right(), save.x());
    shot("bar");

    b->navigationBarBackgroundView()->hide();
    b->navigationBar().setHidesBackButton(true);
    EXPECT_THROW(user.back(), DriverError);
    EXPECT_EQ(b->view().height(), 667);
    b->popSelf();
    EXPECT_NE(b->navigationBarBackgroundView(), nullptr);
    EXPECT_TRUE(user.sees("A"));
    EXPECT_TRUE(a->navigationBarBackgroundView()->isVisible());
}

TEST_F(Containers, TheVisibleScreenDecidesTheStatusBarStyle) {
    struct Dark : ViewController {
        StatusBarStyle preferredStatusBarStyle() const override { return StatusBarStyle::Default; }
    };
    const QScopedValueRollback light(NavigationController::statusBarStyle, StatusBarStyle::LightContent);
    window.setRootViewController(std::make_shared<NavigationController>());
    EXPECT_EQ(window.statusBarStyle(), StatusBarStyle::LightContent);
    show<Dark>();
    EXPECT_EQ(window.statusBarStyle(), StatusBarStyle::Default);
}

TEST_F(Containers, EverySubscriberHearsOfTheKeyboard) {
    const support::Recorder first(KeyboardUtil::keyboardWillShowSignal());
    const support::Recorder second(KeyboardUtil::keyboardWillShowSignal());
    const support::Recorder hiding(KeyboardUtil::keyboardWillHideSignal());
    KeyboardUtil::announce(true, {0, 451, 375, 216});
    EXPECT_EQ(first.values.at(0).endFrame.top(), 451);
    EXPECT_EQ(second.values.size(), 1u);
    EXPECT_THAT(hiding.values, IsEmpty());
}

} // namespace

} // namespace mirovo
