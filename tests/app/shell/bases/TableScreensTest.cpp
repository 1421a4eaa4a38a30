#include "app/data/Topic.h"
#include "app/shell/bases/GroupTableVC.h"
#include "app/shell/bases/LoadingTableViewController.h"
#include "app/shell/bases/MutableTableViewController.h"
#include "app/shell/cells/SingleTitleCell.h"
#include "app/shell/cells/TitleArrowCell.h"
#include "app/shell/cells/TitleTextFieldCell.h"
#include "app/shell/routes/Slots.h"
#include "tests/app/support/ScreenTest.h"

namespace mirovo {

namespace {

using testing::ElementsAre;
using State = RefreshControl::State;

Row titleRow(const QString& text) {
    return NINibCellObject::objectWithNib("SingleTitleCell", TitleObject{text}, text);
}

/// A list whose pages the test hands in.
class PagedList : public MutableTableViewController<QString> {
public:
    QStringList hooks;
    std::vector<int> asked;
    std::optional<Sink<Page>> load;

    /// Before that page's own rows, which have a place of their own, there may be others.
    void answer(int count, Page page = {}) {
        for (int item = 1; item <= count; ++item)
            page.push_back(QString("第%1页 第%2行").arg(asked.back()).arg(item));
        load->succeed(page);
    }
    State header() { return tableView->refreshHeader()->state(); }
    State footer() { return tableView->loadMoreFooter()->state(); }

private:
    using Base = MutableTableViewController;

    template <class Result>
    Result note(const char* hook, Result result) {
        hooks << hook;
        return result;
    }
    TableView* createTableView() override { return note("table", Base::createTableView()); }
    std::unique_ptr<TableViewActions> createActions() override { return note("actions", Base::createActions()); }
    TableModelPtr createDataSource() override { return note("model", Base::createDataSource()); }
    std::unique_ptr<XKTableViewModelDelegate> createFactory() override {
        return note("factory", Base::createFactory());
    }
    bool shouldRefresh() override { return note("refresh?", Base::shouldRefresh()); }
    bool shouldLoadMore() override { return note("more?", Base::shouldLoadMore()); }
    bool shouldEmptyData() override { return note("empty?", Base::shouldEmptyData()); }
    Row cellObjectWithObject(const QString& item) override { return note("row", titleRow(item)); }
    Row attendActionToObject(const Row& row) override {
        const auto configure = [](const NINibCellObject& tapped, ViewController&, ViewController& screen) {
            screen.setTitle(tapped.info<TitleObject>().text);
        };
        return note("action", actions().attachToObject(row, XKPushNibControllerAction("DetailVC", configure)));
    }
    PageCommand createCommand() override {
        return note("command", PageCommand([this](int number) {
                        asked.push_back(number);
                        return Signal<Page>([this](const Sink<Page>& sink) { load = sink; });
                    }));
    }
};

class PagedScreen : public ScreenTest {
protected:
    std::shared_ptr<PagedList> list = show<PagedList>();
};

TEST_F(PagedScreen, LoadsItsFirstPageUnderAnOverlayWithTheHooksInOrder) {
    EXPECT_TRUE(user.isLoading());
    EXPECT_EQ(list->currentPage(), 0);
    list->answer(2);
    EXPECT_FALSE(user.isLoading());
    EXPECT_EQ(list->hooks.join(' '),
              "table actions model factory refresh? more? empty? command model row action row action");

    standInFor({"DetailVC"});
    user.tap("第1页 第2行");
    EXPECT_EQ(user.screenName(), "DetailVC");
    const ViewController& detail = *window.visibleViewController();
    EXPECT_EQ(detail.title(), "第1页 第2行");
    EXPECT_FALSE(detail.hidesBottomBarWhenPushed());
    user.back();
    EXPECT_THAT(list->asked, ElementsAre(1));
}

TEST_F(PagedScreen, ContinuesUntilAnEmptyPageAndStartsOverAtAPull) {
    list->answer(20);
    user.scrollToEnd();
    EXPECT_TRUE(user.sees("正在加载…"));
    shot("list-loading-more");
    list->answer(1);
    EXPECT_TRUE(user.sees("第2页 第1行"));
    user.scrollToEnd();
    list->answer(0);
    user.scrollBy(-300);
    user.scrollToEnd();
    EXPECT_TRUE(user.sees("没有更多了"));
    EXPECT_EQ(list->currentPage(), 3);
    EXPECT_EQ(list->tableView->numberOfRows(), 21);

    user.pullToRefresh();
    EXPECT_TRUE(user.sees("正在刷新…"));
    shot("list-refreshing");
    list->answer(1);
    EXPECT_THAT(user.texts(), ElementsAre("第1页 第1行", "上拉加载更多"));
    user.drag({100, 400}, {0, -100});
    EXPECT_THAT(list->asked, ElementsAre(1, 2, 3, 1, 2));
}

TEST_F(PagedScreen, ARowCanBeTappedWhileTheNextPageComes) {
    list->answer(20);
    user.scrollToEnd();
    standInFor({"DetailVC"});
    user.tapDuring("第1页 第20行", [this] { list->answer(20); });
    EXPECT_EQ(list->tableView->numberOfRows(), 40);
    EXPECT_EQ(user.screenName(), "DetailVC");
}

TEST_F(PagedScreen, AnEmptyFirstPageShowsTheEmptyTextAndNoFooter) {
    list->answer(0);
    EXPECT_THAT(user.texts(), ElementsAre("暂无资料"));
    EXPECT_EQ(list->footer(), State::NoMoreData);
    EXPECT_EQ(list->currentPage(), 1);
    user.pullToRefresh();
    list->answer(1);
    EXPECT_FALSE(user.sees("暂无资料"));
}

TEST_F(PagedScreen, ALoadWithoutAPageLeavesTheListAsItWasAndReadyForAnother) {
    list->load->fail({});
    EXPECT_FALSE(user.isLoading());
    user.pullToRefresh();
    list->answer(20);

    for (const bool fails : {true, false}) {
        const auto end = [&] { fails ? list->load->fail({}) : list->load->complete(); };
        list->asked.clear();
        user.pullToRefresh();
        end();
        EXPECT_EQ(list->header(), State::Idle);
        user.scrollToEnd();
        end();
        user.wait(10s);
        EXPECT_EQ(list->footer(), State::Idle);
        EXPECT_THAT(list->asked, ElementsAre(1, 2));
        EXPECT_EQ(list->tableView->numberOfRows(), 20);
    }
}

TEST_F(PagedScreen, SaysWhyTheServiceRefusesIt) {
    const QString reason = "该功能仅对已认证的用户开放，请先完成实名认证。如有疑问，请在工作日9:00至18:00联系客服，";
    list->load->fail({reason.repeated(3)});
    EXPECT_THAT(user.texts(), ElementsAre(reason.repeated(3), "重试"));
    shot("list-refused");
    for (const Error& error : {Error{" "}, Error{Error::urlDomain}, Error::serverFault()}) {
        user.tap("重试");
        list->load->fail(error);
        EXPECT_THAT(user.texts(), ElementsAre("加载失败", "重试"));
    }
    user.tap("重试");
    list->answer(1);
    user.pullToRefresh();
    list->load->fail({reason});
    EXPECT_TRUE(user.sees("第1页 第1行"));
}

TEST_F(PagedScreen, IsNeverBlankWithoutASpinnerWhenItLoadsAnew) {
    list->load->fail({});
    list->reload();
    EXPECT_TRUE(user.isLoading());
    EXPECT_FALSE(user.sees("加载失败"));
    list->answer(0);
    EXPECT_FALSE(user.isLoading());
    list->reload();
    EXPECT_THAT(user.texts(), ElementsAre("暂无资料"));
}

TEST_F(PagedScreen, APullDuringTheNextPageIsRefusedAndThePageStillComes) {
    list->answer(20);
    user.scrollToEnd();
    user.pullToRefresh();
    EXPECT_EQ(list->header(), State::Idle);
    EXPECT_EQ(list->footer(), State::Refreshing);
    list->answer(5);
    EXPECT_EQ(list->tableView->numberOfRows(), 25);
}

/// Two pages, of which the reader has reached the middle of the second.
class ReadList : public PagedScreen {
protected:
    ReadList() {
        list->answer(20);
        user.scrollToEnd();
        list->answer(20);
        user.scrollTo("第2页 第9行");
        list->asked.clear();
        inSight = user.texts();
    }

    void reload() {
        list->reload();
        user.settle();
    }

    QStringList inSight;
};

TEST_F(ReadList, LoadsAllItsPagesAnewBeforeItsRowsChangeUnderTheReader) {
    reload();
    list->answer(20);
    EXPECT_EQ(user.texts(), inSight);
    EXPECT_EQ(list->tableView->numberOfRows(), 40);
    list->answer(19);
    EXPECT_EQ(user.texts(), inSight);
    EXPECT_EQ(list->tableView->numberOfRows(), 39);
    EXPECT_THAT(list->asked, ElementsAre(1, 2));

    user.scrollToEnd();
    list->answer(1);
    EXPECT_TRUE(user.sees("第3页 第1行"));
}

TEST_F(ReadList, KeepsItsReadersPlaceWhenOthersAddRowsAndTakesNoTapThatWasMeantForAnother) {
    standInFor({"DetailVC"});
    const QWidget& row = user.find("第2页 第9行");
    const QPoint finger = row.mapTo(&window, row.rect().center());
    reload();
    list->answer(20, {"新一", "新二", "新三"});
    list->answer(20);
    EXPECT_EQ(user.texts(), inSight);
    user.tapAt(finger);
    EXPECT_EQ(window.visibleViewController()->title(), "第2页 第9行");
    user.back();

    user.scrollBy(-5000);
    EXPECT_TRUE(user.sees("新一"));
    reload();
    list->answer(20);
    EXPECT_FALSE(user.sees("新一"));
    for (const char* screen : {"PagedList", "DetailVC"}) {
        user.tapAt(finger);
        EXPECT_EQ(user.screenName(), screen);
        user.wait(ReactionTime);
    }
}

TEST_F(ReadList, StartsOverWithPageOneForAReaderAtTheTopByTheTimeItComes) {
    user.scrollBy(-5000);
    reload();
    user.scrollTo("第2页 第9行");
    list->answer(20);
    list->answer(20);
    EXPECT_TRUE(user.sees("第2页 第9行"));

    reload();
    user.pullToRefresh();
    EXPECT_EQ(list->header(), State::Idle);
    user.scrollBy(10);
    list->answer(20);
    EXPECT_EQ(list->tableView->numberOfRows(), 20);
    EXPECT_THAT(list->asked, ElementsAre(1, 2, 1));
}

TEST_F(ReadList, StaysAsItWasWhenOneOfItsPagesDoesNotCome) {
    for (const bool fails : {true, false}) {
        reload();
        list->answer(20);
        user.scrollToEnd();
        fails ? list->load->fail({}) : list->load->complete();
        EXPECT_EQ(list->tableView->numberOfRows(), 40);
        EXPECT_EQ(list->currentPage(), 2);
        EXPECT_EQ(list->footer(), State::Idle);
        user.scrollBy(-300);
    }
    user.scrollToEnd();
    EXPECT_THAT(list->asked, ElementsAre(1, 2, 1, 2, 3));
}

TEST_F(ReadList, AsksOnceMoreWhenItGetsNoAnswerOnItsOwn) {
    const Error lost{Error::urlDomain, 1};
    reload();
    list->load->fail(lost);
    user.wait(10s);
    list->load->fail(lost);
    user.wait(1min);
    EXPECT_THAT(list->asked, ElementsAre(1, 1));

    reload();
    list->load->fail({"忙"});
    user.pullToRefresh();
    list->load->fail(lost);
    user.wait(1min);
    EXPECT_THAT(list->asked, ElementsAre(1, 1, 1, 1));
}

TEST_F(ReadList, AsksNoSecondTimeOverALoadOfTheUsersOwnNorOutOfSight) {
    const Error lost{Error::urlDomain, 1};
    reload();
    list->load->fail(lost);
    user.pullToRefresh();
    user.wait(10s);
    EXPECT_EQ(list->header(), State::Refreshing);
    list->answer(20);

    reload();
    list->load->fail(lost);
    standInFor({"DetailVC"});
    user.tap("第1页 第1行");
    user.wait(10s);
    EXPECT_THAT(list->asked, ElementsAre(1, 1, 1)) << "it would take for seen what nobody sees";
}

TEST_F(ReadList, EndsWhereItsPagesEndNow) {
    reload();
    list->answer(20);
    list->answer(0);
    EXPECT_TRUE(user.sees("第1页 第20行") && user.sees("没有更多了"));
    reload();
    list->load->fail({});
    EXPECT_TRUE(user.sees("没有更多了"));
    reload();
    list->answer(0);
    EXPECT_THAT(user.texts(), ElementsAre("暂无资料"));
    EXPECT_THAT(list->asked, ElementsAre(1, 2, 1, 1));
}

TEST_F(ReadList, GoesOnForWhoeverReachesItsEndWhileItLoadsAnew) {
    reload();
    user.scrollToEnd();
    EXPECT_TRUE(user.sees("正在加载…"));
    list->answer(20);
    list->answer(20);
    EXPECT_TRUE(user.sees("正在加载…"));
    list->answer(1);
    EXPECT_TRUE(user.sees("第3页 第1行"));
    EXPECT_THAT(list->asked, ElementsAre(1, 2, 3));
    EXPECT_EQ(list->footer(), State::Idle);
}

class Preferences : public LoadingTableViewController<QString> {
public:
    explicit Preferences(Signal<QString> phone) : _phone(std::move(phone)) {}

    double heightForHeaderInSection(int section) override { return section == 1 ? 36 : 15; }
    void didSelectRow(IndexPath path) override { events << QString("selected %1").arg(path.section); }

    QStringList events;

private:
    static Row setting(const QString& title, const QString& text, int type = 0) {
        return NINibCellObject::objectWithNib("SettingsCell",
                                              QVariantMap{{"kTitle", title}, {"kText", text}, {"kType", type}});
    }

    LoadingCommand createCommand() override {
        return LoadingCommand([this] { return _phone; });
    }
    TableModelPtr configDataSourceWithObject(const QString& phone) override {
        return makeModel(
            {" ", actions().attachToObject(setting("手机", phone), XKPushControllerAction<ViewController>()),
             "社交账号绑定", setting("微博", "绑定", 1), setting("微信", " "),
             NINibCellObject::objectWithNib("EmptyCell"), " ", titleRow(QString("一段会折行的说明文字，").repeated(5)),
             " ", actions().attachToObject(NINibCellObject::objectWithNib("TextCenterCell"), [this] {
                 events << "logout";
             })});
    }
    void handleError(const Error& error) override { events << error.domain; }

    Signal<QString> _phone;
};

class TableScreens : public ScreenTest {};

TEST_F(TableScreens, ALoadingScreenBuildsSectionsOfSizedRowsFromEachValue) {
    Property<QString> phone(" ");
    const auto screen = show<Preferences>(phone.signal().first());
    EXPECT_FALSE(user.find("titleLabel").parentWidget()->findChild<QWidget*>("detialLabel")->isVisible());
    phone = "13800138000";
    screen->refresh();
    screen->refresh();
    EXPECT_TRUE(user.sees("138****8000"));
    EXPECT_TRUE(user.sees("社交账号绑定"));
    EXPECT_FALSE(user.isLoading());
    shot("sections");

    TableView& table = *screen->tableView;
    EXPECT_EQ(table.cellForRow({1, 0})->y() - table.cellForRow({0, 0})->geometry().bottom() - 1, 36);
    EXPECT_EQ(table.cellForRow({1, 2})->height(), 1);
    EXPECT_GT(table.cellForRow({2, 0})->height(), 80);
    table.setRowHeight(60);
    table.reloadData();
    EXPECT_EQ(table.cellForRow({2, 0})->height(), 60);
    EXPECT_EQ(table.cellForRow({3, 0})->height(), 44);
    EXPECT_TRUE(table.cellForRow({0, 0})->highlightsWhenTouched());
    EXPECT_FALSE(table.cellForRow({1, 0})->highlightsWhenTouched());

    // The rows have moved.
    user.wait(ReactionTime);
    user.tap("退出登录");
    user.tap("手机");
    EXPECT_THAT(screen->events, ElementsAre("logout", "selected 3", "selected 0"));
    EXPECT_TRUE(window.visibleViewController()->hidesBottomBarWhenPushed());
}

TEST_F(TableScreens, ALoadingScreensOverlayGoesWhenNothingComes) {
    const auto failed = show<Preferences>(Signal<QString>::fail({"服务器出错"}));
    EXPECT_FALSE(user.isLoading());
    EXPECT_THAT(failed->events, ElementsAre("服务器出错"));
    show<LoadingTableVC<>>();
    EXPECT_FALSE(user.isLoading());
    EXPECT_THAT(user.texts(), ElementsAre("暂无资料"));
    show<Preferences>(Signal<QString>::never());
    EXPECT_TRUE(user.isLoading());
}

/// A list that does nothing about its rows' buttons.
class OneTopic : public LoadingTableVC<> {
public:
    explicit OneTopic(const QString& id) : _topic(topicWithId(id)) {}

private:
    LoadingCommand createCommand() override {
        return LoadingCommand([] { return Signal<Unit>::just({}); });
    }
    TableModelPtr configDataSourceWithObject(const Unit&) override {
        return makeModel({NINibCellObject::objectWithNib("TopicCell", _topic)});
    }

    Ref<Topic> _topic;
};

TEST_F(TableScreens, TheButtonsOfAnyRowOpenOverTheListThatShows) {
    standInFor({"SeenListVC", "CommentListVC", "InfoVC", "TopicDetailVC"});
    const ModelCenter& center = ModelCenter::sharedCenter();
    const support::Recorder loginsWanted(center.needLoginSignal);
    const auto lower = show<OneTopic>("1");
    lower->push(loadFromNibFile<OneTopic>("2"));
    user.tap("seenBtn");
    EXPECT_EQ(handed<route::TopicGuests>().topicId, "2");
    user.back();
    user.back();
    user.tap("commentBtn");
    EXPECT_EQ(handed<route::TopicComments>().topicId, "1");
    user.back();

    center.headImageCommand.execute(QString("3"));
    EXPECT_EQ(handed<route::UserPage>().userId, "3");
    user.back();
    center.messageTopicCommand.execute(topicWithId("4"));
    EXPECT_EQ(handed<route::TopicDetail>().topic->topicId(), "4");
    user.back();
    for (const char* missing : {"", "0"}) {
        center.headImageCommand.execute(QString(missing));
        center.headImageCommand.execute(std::make_shared<User>());
        center.messageTopicCommand.execute(topicWithId(missing));
        user.settle();
        EXPECT_EQ(window.visibleViewController(), lower) << "who has gone has no page";
    }
    center.bookingSeeCommand.execute("3");
    EXPECT_THAT(loginsWanted.values, ElementsAre(lower.get()));
}

TEST_F(TableScreens, WithoutAnAnimationFactoryNoControlIsInstalled) {
    ViewController::setAnimationFactory(nullptr);
    const auto list = show<PagedList>();
    EXPECT_FALSE(user.isLoading());
    list->answer(0);
    EXPECT_EQ(list->tableView->refreshHeader(), nullptr);
    EXPECT_THAT(user.texts(), testing::IsEmpty());
}

TEST_F(TableScreens, AGroupedFormKeepsWhatWasTypedAndDropsTheKeyboardAtADrag) {
    struct Booking : GroupTableVC {
        TitleTextFieldCell& question = tableView().addCell<TitleTextFieldCell>();
        TitleArrowCell& time = tableView().addCell<TitleArrowCell>();

        TableViewCell* cellForRow(TableView& table, IndexPath path) override {
            return path.section == 0 ? &question : path.section == 1 ? &time : GroupTableVC::cellForRow(table, path);
        }
    };
    const auto form = show<Booking>();
    form->titles = QStringList{"你想聊什么", "预约时间"} + QStringList(20, "其他");
    form->question.setTitle("问题");
    form->question.setPlaceholder("请简单描述");
    form->time.setTitle("开始时间");
    const support::Recorder times(form->time.textSignal());
    form->time.setSubtitle("20:30");
    form->tableView().reloadData();
    EXPECT_THAT(times.values, ElementsAre("", "20:30"));

    user.type("请简单描述", "如何准备面试");
    form->tableView().reloadData();
    EXPECT_EQ(window.focusWidget(), form->question.textField.get());
    shot("grouped");
    user.drag({200, 400}, {0, -20});
    EXPECT_NE(window.focusWidget(), form->question.textField.get());
    user.scrollToEnd();
    user.scrollBy(-5000);
    EXPECT_TRUE(user.sees("如何准备面试"));
}

TEST(CellFactory, ARowWithoutACellTakesThatOfItsNearestMappedAncestor) {
    struct Notice : NINibCellObject {};
    struct Booking : Notice {};
    struct PaidBooking : Booking {};
    XKCellFactory factory;
    factory.mapObjectClass<Notice>("NoticeCell");
    factory.mapObjectClass<Booking>("BookingCell");
    EXPECT_EQ(factory.cellClassFromObject(PaidBooking()), "BookingCell");
    EXPECT_EQ(factory.cellClassFromObject(Notice()), "NoticeCell");
    EXPECT_EQ(factory.cellClassFromObject(NINibCellObject()), "");
}

} // namespace

} // namespace mirovo
