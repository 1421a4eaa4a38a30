#include "app/ui/controls/Carousel.h"
#include "tests/app/support/ScreenTest.h"

#include <QApplication>
#include <QMenu>
#include <QTest>

namespace mirovo {

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class Controls : public ScreenTest {};

TEST_F(Controls, AButtonShowsTheFaceOfItsStateAndOnlyCodeSelectsIt) {
    auto* button = new Button("关注");
    button->setTitle("已关注", Button::Selected);
    button->setImage(imageNamed("icn_arrow"));
    pinToEdges(*button, window);
    user.tap("关注");
    EXPECT_FALSE(button->isSelected());

    button->setSelected(true);
    EXPECT_THAT(user.texts(), ElementsAre("已关注"));
    EXPECT_EQ(button->image(), imageNamed("icn_arrow"));
}

TEST_F(Controls, AGridPlacesEqualItemsInRows) {
    GridView grid;
    std::vector<int> configured;
    grid.configBlock = [&](GridView&, int index, QWidget&) { configured.push_back(index); };
    grid.verticalInterval = 10;
    grid.horizontalInterval = 4;
    grid.resize(300, 0);
    grid.setUsedItem(12);
    EXPECT_EQ(grid.usedItem(), 9);
    grid.setUsedItem(7);
    grid.rebuildSubViews();
    EXPECT_EQ(grid.views()[5]->geometry(), QRect(207, 97, 93, 94));
    EXPECT_EQ(grid.height(), 288);

    configured.clear();
    grid.setUsedItem(2);
    grid.updateConstraints();
    grid.cellNibName = "ImageView";
    grid.columnInRow = 0;
    grid.setUsedItem(3);
    grid.updateConstraints();
    EXPECT_THAT(configured, ElementsAre(2));
    EXPECT_NE(dynamic_cast<ImageView*>(grid.views()[2]), nullptr);
    EXPECT_EQ(grid.views()[2]->geometry(), QRect(0, 608, 300, 300));

    grid.setUsedItem(0);
    grid.updateConstraints();
    EXPECT_THAT(grid.views(), IsEmpty());
}

TEST_F(Controls, ACarouselThatMovesOnUnderAFingerOpensThePictureThatWasTouched) {
    auto* banners = new Carousel;
    banners->setObjectName("banners");
    banners->setImageUrls({"", "", ""});
    pinToEdges(*banners, window);
    const support::Recorder opened(banners->itemSelected());
    user.tapDuring("banners", [&] { user.wait(Carousel::Interval); });
    EXPECT_EQ(banners->currentIndex(), 1);
    user.tapDuring("banners", [&] { banners->setImageUrls({"", ""}); });
    EXPECT_THAT(opened.values, ElementsAre(0));
}

TEST_F(Controls, AParagraphIsAsHighAsItsLinesUpToItsLimit) {
    LPLabel label;
    label.resize(100, 10);
    EXPECT_EQ(label.textHeight(), 0);
    label.setText("一行");
    const int line = label.textHeight();
    label.setLineSpacing(3);
    label.setText(QString(30, u'字'));
    EXPECT_NEAR(label.textHeight(), 5 * line + 4 * 3, 3);
    label.setMaxLineCount(2);
    EXPECT_NEAR(label.textHeight(), 2 * line + 3, 1);
    EXPECT_GT(textHeight(QString(60, 'w'), theme::font(), 100), 4 * line);
    const QString words = QString("wwwww ").repeated(12);
    EXPECT_LT(textHeight(words, theme::font(), 100, true), textHeight(words, theme::font(), 100));
}

TEST_F(Controls, AFieldsMenuShowsWhatCannotBeDone) {
    TextField field(&window);
    field.setText("text");
    const std::unique_ptr<QMenu> menu(field.createStandardContextMenu());
    menu->adjustSize();
    const auto darkest = [&](bool isEnabled) {
        for (QAction* action : menu->actions()) {
            if (action->isSeparator() || action->isEnabled() != isEnabled)
                continue;
            const QImage entry = menu->grab(menu->actionGeometry(action)).toImage();
            int least = 255;
            for (int y = 0; y < entry.height(); ++y)
                for (int x = 0; x < entry.width(); ++x)
                    least = std::min(least, qGray(entry.pixel(x, y)));
            return least;
        }
        throw std::runtime_error("the menu has no such entry");
    };
    EXPECT_GT(darkest(false), darkest(true) + 50);
}

TEST_F(Controls, AFieldShowsItsBeginningUntilItIsEditedAtItsEnd) {
    TextField field(&window);
    field.show();
    field.setText("text");
    EXPECT_EQ(field.cursorPosition(), 0);
    field.setFocus();
    EXPECT_EQ(field.cursorPosition(), 4);
}

// As after a dialog on some platforms, where the keys arrive though no field has the focus.
TEST_F(Controls, AFieldTakesLettersInTheirOrderAlsoWithoutTheFocus) {
    TextField field(&window);
    field.setLengthLimit(3);
    QTest::keyClicks(&field, "1504");
    EXPECT_EQ(field.text(), "150");
}

TEST_F(Controls, TheMenuOfAFieldIsForWhatIsSelectedAndGoesWithTheEscapeKey) {
    TextField field(&window);
    TextView area(&window);
    const auto openAndLeaveMenu = [this](QWidget& input) {
        input.show();
        input.setFocus();
        QMetaObject::invokeMethod(&input, "selectAll");
        QContextMenuEvent request(QContextMenuEvent::Keyboard, {5, 5}, input.mapToGlobal(QPoint(5, 5)));
        QCoreApplication::sendEvent(&input, &request);
        EXPECT_TRUE(QApplication::activePopupWidget());
        user.press(Qt::Key_Escape);
        EXPECT_FALSE(QApplication::activePopupWidget());
    };
    field.setText("text");
    openAndLeaveMenu(field);
    EXPECT_EQ(field.selectedText(), "text");
    area.setText("text");
    openAndLeaveMenu(area);
    EXPECT_EQ(area.textCursor().selectedText(), "text");
}

class PasswordField : public ScreenTest {
protected:
    PasswordField() {
        field.setObjectName("password");
        field.setGeometry(20, 100, 300, 44);
        field.setEchoMode(QLineEdit::Password);
        field.setLengthLimit(6);
        field.setText("wrong1");
        field.show();
    }

    QPoint inside(int x) const { return field.geometry().topLeft() + QPoint(x, 20); }
    /// What the field holds after these keys, which go wherever the focus is.
    QString afterTyping(const QString& keys) {
        for (const QChar key : keys)
            QTest::keyClick(window.focusWidget(), key.toLatin1());
        return field.text();
    }

    TextField field{&window};
};

TEST_F(PasswordField, IsTypedAnewHoweverTheFocusHasCome) {
    TextField before(&window);
    before.show();
    QWidget::setTabOrder(&before, &field);
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"a tap", [&] { user.tap("password"); }},
        {"a tap that slips",
         [&] {
             user.drag(inside(20), {3, 0});
         }},
        {"a double tap that slips",
         [&] {
             user.tap("password");
             const auto send = [&](QEvent::Type type, int x, Qt::MouseButton button, Qt::MouseButtons held) {
                 QMouseEvent event(type, QPointF(x, 20), field.mapToGlobal(QPointF(x, 20)), button, held, {});
                 QCoreApplication::sendEvent(&field, &event);
             };
             send(QEvent::MouseButtonDblClick, 20, Qt::LeftButton, Qt::LeftButton);
             send(QEvent::MouseMove, 22, Qt::NoButton, Qt::LeftButton);
             send(QEvent::MouseButtonRelease, 22, Qt::LeftButton, {});
         }},
        {"the tab key",
         [&] {
             before.setFocus();
             user.press(Qt::Key_Tab);
         }},
        {"the program", [&] { field.setFocus(); }},
    };
    for (const auto& [way, focus] : ways) {
        SCOPED_TRACE(way);
        field.setText("wrong1");
        window.setFocus();
        focus();
        EXPECT_EQ(afterTyping("right2"), "right2");
    }
}

TEST_F(PasswordField, GoesOnWhereItsUserWasAfterAnotherWindowAndAtASecondTap) {
    field.clear();
    user.tap("password");
    EXPECT_EQ(afterTyping("abc"), "abc");
    QWidget manager;
    manager.show();
    manager.activateWindow();
    user.settle();
    ASSERT_FALSE(field.hasFocus());
    window.activateWindow();
    user.settle();
    EXPECT_EQ(afterTyping("d"), "abcd");

    user.tapAt(inside(2));
    EXPECT_EQ(afterTyping("0"), "0abcd");
}

TEST_F(Controls, RoundCornersClipTheContent) {
    View card;
    auto* content = new View;
    content->setBackgroundColor(Qt::red);
    card.resize(60, 60);
    pinToEdges(*content, card);
    card.setBorderRadius(20);
    QImage painted = createImageWithColor(Qt::white, card.rect());
    card.render(&painted);
    EXPECT_NE(painted.pixelColor(1, 1), Qt::red);
    EXPECT_EQ(painted.pixelColor(30, 0), Qt::red);
}

TEST_F(Controls, AStretchedBackgroundKeepsItsEdges) {
    QImage framed = createImageWithColor(Qt::red, {0, 0, 20, 20});
    QPainter(&framed).fillRect(4, 4, 12, 12, Qt::blue);
    framed.setDevicePixelRatio(2);
    Button button;
    button.setBackgroundImage(framed);
    button.setStretchesBackground(true);
    for (const QSize size : {QSize(120, 30), QSize(120, 8)}) {
        button.resize(size);
        const QImage painted = button.grab().toImage();
        const int middle = size.height() / 2;
        for (const QPoint edge : {QPoint(1, middle), {118, middle}, {60, 1}, {60, size.height() - 2}})
            EXPECT_EQ(painted.pixelColor(edge), Qt::red);
        for (const QPoint inside : {QPoint(3, middle), {116, middle}, {60, 3}})
            EXPECT_EQ(painted.pixelColor(inside), Qt::blue);
    }
}

TEST_F(Controls, ABarsPictureLetsTheScreenShineThrough) {
    const ScreenPtr screen = show<ViewController>();
    screen->view().setBackgroundColor(Qt::red);
    NavigationBar& bar = screen->navigationBar();
    bar.setTranslucent(true);
    for (const QImage& picture : {createImageWithColor(Qt::transparent, {0, 0, 1, 1}), QImage()}) {
        bar.setBackgroundImage(picture);
        user.settle();
        EXPECT_EQ(window.grab().toImage().pixelColor(5, 5), picture.isNull() ? theme::Accent : QColor(Qt::red));
    }
}

TEST_F(Controls, ABarButtonThatAppearsWhileItsScreenIsCoveredTakesItsPlace) {
    const ScreenPtr screen = show<ViewController>();
    NavigationBar& bar = screen->navigationBar();
    Button& first = bar.addRightButton("搜索", {}, {});
    Button& second = bar.addRightButton("发布", {}, {});
    second.hide();
    window.resize(window.width() + 50, window.height());
    user.settle();
    bar.parentWidget()->hide();
    second.show();
    user.settle();
    bar.parentWidget()->show();
    user.settle();
    EXPECT_EQ(second.geometry().right() + 1, first.x());
}

} // namespace

} // namespace mirovo
