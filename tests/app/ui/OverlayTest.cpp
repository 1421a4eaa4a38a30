#include "app/ui/overlays/PopupMenu.h"
#include "app/ui/pickers/PickerView.h"
#include "tests/app/support/ScreenTest.h"

#include <QTest>

namespace mirovo {

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class Overlays : public ScreenTest {
protected:
    ScreenPtr screen = show<ViewController>();
};

TEST_F(Overlays, AlertsComeOneAtATimeAndOutliveTheScreensBeneath) {
    const support::Recorder first(Alert::ask({"温馨提示", "登录状态已失效，请重新登录", "取消", {"登录"}}));
    Alert::show("退出失败", Error{Error::urlDomain}, "确认");
    show<ViewController>()->presentViewController(std::make_shared<ViewController>());
    EXPECT_THAT(user.texts(), ElementsAre("温馨提示", "登录状态已失效，请重新登录", "取消", "登录"));
    shot("alert");

    user.answer("登录");
    EXPECT_THAT(first.values, ElementsAre(1));
    EXPECT_EQ(user.question(), (Question::Texts{"退出失败", "请求任务超时", "确认"}));
    user.answer("确认");
    EXPECT_THAT(user.texts(), IsEmpty());
}

TEST_F(Overlays, AnAnswerDoesNotReachAScreenThatHasGone) {
    int confirmed = 0;
    const auto ask = [&] {
        Alert::confirm("是否登出当前账号？", {}, "取消", "是的").subscribe(screen->bag(), [&] { ++confirmed; });
    };
    ask();
    user.answer("取消");
    ask();
    user.answer("是的");
    ask();
    screen = show<ViewController>();
    user.answer("是的");
    EXPECT_EQ(confirmed, 1);
}

TEST_F(Overlays, ASheetAnswersWithItsButtonOrCancelsAtATapBesideIt) {
    const Signal<int> sheet = ActionSheet::ask({.cancelButton = "取消", .otherButtons = {"拍照", "从手机相册选择"}});
    const support::Recorder chosen(sheet);
    shot("sheet");
    user.answer("从手机相册选择");
    const support::Recorder cancelled(sheet);
    user.tapAt({100, 100});
    EXPECT_THAT(chosen.values, ElementsAre(2));
    EXPECT_THAT(cancelled.values, ElementsAre(0));

    auto* picker = new PickerView;
    picker->setColumns({{"北京", "上海", "浙江", "广东"}, {"杭州", "宁波", "温州"}});
    int row = -1;
    ActionSheet::ask({.title = "\n\n\n", .cancelButton = "取消", .otherButtons = {"确定"}}, picker).start([&] {
        row = picker->column(0).selectedRow();
    });
    user.pick("浙江");
    shot("sheet-picker");
    user.answer("确定");
    EXPECT_EQ(row, 2);
}

TEST_F(Overlays, EscapeCancelsAndEnterTakesOnlyAnOnlyButton) {
    const auto answerTo = [this](const Signal<int>& question, Qt::Key key) {
        const support::Recorder answer(question);
        user.settle();
        user.press(key);
        const int given = answer.values.empty() ? -1 : answer.values.front();
        if (given < 0)
            user.press(Qt::Key_Escape);
        return given;
    };
    const Question::Texts choice{.cancelButton = "取消", .otherButtons = {"确定"}}, notice{.otherButtons = {"好的"}};
    EXPECT_EQ(answerTo(Alert::ask(choice), Qt::Key_Escape), 0);
    EXPECT_EQ(answerTo(Alert::ask(choice), Qt::Key_Return), -1);
    EXPECT_EQ(answerTo(Alert::ask(notice), Qt::Key_Escape), 1);
    EXPECT_EQ(answerTo(Alert::ask(notice), Qt::Key_Return), 1);
    EXPECT_EQ(answerTo(ActionSheet::ask(choice), Qt::Key_Escape), 0);
}

TEST_F(Overlays, AMenuStaysInItsViewAndGoesHoweverItEnds) {
    const auto menuAt = [this](QPoint place) {
        return PopupMenu::ask(screen->view(), {place, QSize(40, 40)},
                              {{"查看视频", "icn_close"}, {"允许发言", "icn_back"}});
    };
    const support::Recorder chosen(menuAt({0, 100}));
    EXPECT_GT(user.find("查看视频").mapTo(&screen->view(), QPoint()).y(), 140);
    shot("menu");
    user.tap("允许发言");
    EXPECT_THAT(chosen.values, ElementsAre(1));

    const support::Recorder left(menuAt({335, 560}));
    window.resize(Window::SmallestSize);
    const QWidget& last = user.find("允许发言");
    EXPECT_TRUE(window.rect().contains({last.mapTo(&window, QPoint()), last.size()}));
    user.tapAt({20, 100});
    EXPECT_THAT(left.values, IsEmpty());
    EXPECT_THAT(user.texts(), IsEmpty());

    menuAt({}).listen().dispose();
    EXPECT_THAT(user.texts(), IsEmpty());
}

TEST_F(Overlays, ADoubleTapDoesNotAnswerWhatItsFirstHalfBroughtUp) {
    const auto doubleTap = [this](const QString& title) {
        const QWidget& target = user.find(title);
        QTest::mouseDClick(window.windowHandle(), Qt::LeftButton, {}, target.mapTo(&window, target.rect().center()));
    };
    auto* button = new Button("性别");
    pinToEdges(*button, screen->view());
    Alert::show("第一条", " ", "确认");
    Alert::show("第二条", " ", "确认");
    doubleTap("确认");
    EXPECT_TRUE(user.sees("第二条"));
    const support::Recorder taps(button->tapped());
    doubleTap("确认");
    EXPECT_THAT(taps.values, IsEmpty());
    doubleTap("性别");
    EXPECT_EQ(taps.values.size(), 2u);

    button->tapped().start([] { ActionSheet::ask({.cancelButton = "取消", .otherButtons = {"男", "女"}}).start(); });
    doubleTap("性别");
    user.answer("男");
    for (int tap = 0; tap < 2; ++tap)
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, {100, 100});
    user.answer("男");
}

TEST_F(Overlays, KeysDoNotReachTheFormUnderAnAlert) {
    auto* field = new TextField;
    pinToEdges(*field, screen->view());
    Alert::show("登录失败", " ", "好的");
    user.press(Qt::Key_Tab);
    EXPECT_FALSE(field->hasFocus());
    user.answer("好的");
    user.press(Qt::Key_Tab);
    EXPECT_TRUE(field->hasFocus());
}

TEST_F(Overlays, EachLoadingOverlayNeedsItsOwnEnd) {
    screen->endLoading();
    screen->beginLoading();
    shot("loading");
    screen->beginLoading();
    screen->endLoading();
    EXPECT_TRUE(user.isLoading());
    screen->beginLoading();
    screen->endLoading();
    screen->endLoading();
    EXPECT_FALSE(user.isLoading());
    EXPECT_THAT(screen->view().children(), IsEmpty());
}

TEST_F(Overlays, ACallsOverlayGoesHoweverTheCallEnds) {
    const std::function<void(const Sink<int>&)> endings[] = {[](const Sink<int>& sink) { sink.succeed(1); },
                                                             [](const Sink<int>& sink) { sink.complete(); },
                                                             [](const Sink<int>& sink) { sink.fail({}); }};
    for (const auto& end : endings) {
        std::optional<Sink<int>> call;
        screen->whileLoading(Signal<int>([&](const Sink<int>& sink) { call = sink; })).subscribe(screen->bag());
        EXPECT_TRUE(user.isLoading());
        end(*call);
        EXPECT_FALSE(user.isLoading());
    }
}

TEST_F(Overlays, TextsAndToastsGoByThemselves) {
    HUDUtil::showTextView(nullptr, "获取数据失败,请重新登录");
    for (const char* tip : {"第一条", "", "第二条", "第三条"})
        HUDUtil::showToastView(nullptr, tip);
    clock.advance(1900ms);
    EXPECT_THAT(user.texts(), ElementsAre("获取数据失败,请重新登录", "第一条"));
    shot("toast");
    user.wait(200ms);
    EXPECT_THAT(user.texts(), ElementsAre("第一条"));
    user.wait(1s);
    user.tap("第二条");
    EXPECT_THAT(user.texts(), ElementsAre("第三条"));
    user.wait(3s);
    EXPECT_THAT(window.findChildren<QLabel*>(), testing::SizeIs(1));
}

} // namespace

} // namespace mirovo
