#include "tests/app/support/driver/Driver.h"

#include "app/base/HttpClient.h"
#include "app/ui/overlays/ProgressHUD.h"
#include "app/ui/pickers/PickerWheel.h"
#include "app/ui/pictures/ImageLoader.h"
#include "app/ui/tables/ScrollView.h"
#include "tests/app/support/driver/Sight.h"
#include "tests/app/support/driver/StandInScreen.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QFileInfo>
#include <QTest>
#include <QThread>

namespace mirovo {

namespace {

// Far longer than any machine needs: it ends a hang, and measures nothing.
constexpr auto Patience = 60s;

void runPosted() {
    // Qt can't be asked whether anything is left; a layout takes a turn for each level that it climbs.
    for (int turn = 0; turn < 8; ++turn) {
        QCoreApplication::processEvents();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

template <class Widget>
QList<Widget*> reachable(QWidget& root) {
    QList<Widget*> found;
    for (QWidget* widget : sight::widgetsIn(root))
        if (auto* typed = dynamic_cast<Widget*>(widget); typed && sight::obstacle(*widget).isEmpty())
            found << typed;
    return found;
}

} // namespace

Driver::Driver(Window& window, TestClock* clock) : _window(window), _clock(clock) {
    window.show();
    window.activateWindow();
    runPosted();
}

void Driver::tap(const QString& target, int index) {
    click(sight::visibleRect(reach(_window, target, index)).center());
}

void Driver::tapAt(QPoint position) {
    settle();
    click(position);
}

void Driver::tapTwice(const QString& target) {
    const QPoint position = sight::visibleRect(reach(_window, target, 0)).center();
    click(position);
    click(position);
}

void Driver::tapDuring(const QString& target, const std::function<void()>& meanwhile) {
    const QPoint position = sight::visibleRect(reach(_window, target, 0)).center();
    QTest::mousePress(_window.windowHandle(), Qt::LeftButton, {}, position);
    meanwhile();
    settle();
    QTest::mouseMove(_window.windowHandle(), position + QPoint(1, 1));
    QTest::mouseRelease(_window.windowHandle(), Qt::LeftButton, {}, position + QPoint(1, 1));
    settle();
}

void Driver::type(const QString& target, const QString& text) {
    paste(target, {});
    QTest::keyClick(_window.windowHandle(), Qt::Key_A, Qt::ControlModifier);
    if (text.isEmpty())
        press(Qt::Key_Backspace);
    for (const char32_t character : text.toUcs4()) {
        QKeyEvent key(QEvent::KeyPress, character == '\n' ? Qt::Key_Return : 0, Qt::NoModifier,
                      QString::fromUcs4(&character, 1));
        QCoreApplication::sendEvent(_window.windowHandle(), &key);
    }
    settle();
}

void Driver::paste(const QString& target, const QString& text) {
    QWidget& field = reach(_window, target, 0);
    const QRect visible = sight::visibleRect(field);
    click({visible.left() + visible.width() / 4, visible.center().y()});
    if (_window.focusWidget() != &field)
        fail(target + " takes no text");
    QTest::keyClick(_window.windowHandle(), Qt::Key_End, Qt::ControlModifier);
    QTest::keyClick(_window.windowHandle(), Qt::Key_End);
    if (text.isEmpty())
        return;
    QInputMethodEvent input;
    input.setCommitString(text);
    QCoreApplication::sendEvent(&field, &input);
    settle();
}

void Driver::press(Qt::Key key) {
    QTest::keyClick(_window.windowHandle(), key);
    settle();
}

void Driver::answer(const QString& button) {
    if (!question())
        fail("nothing asks for an answer");
    click(sight::visibleRect(reach(*Question::current(), button, 0)).center());
}

void Driver::pick(const QString& row, int column) {
    settle();
    for (int index = 0; PickerWheel * wheel : reachable<PickerWheel>(_window)) {
        if ((index++ == column || column < 0) && wheel->titles().contains(row)) {
            const int Steps = wheel->selectedRow() - int(wheel->titles().indexOf(row));
            return turnWheel(*wheel, {}, {0, Steps * QWheelEvent::DefaultDeltasPerStep});
        }
    }
    fail("no wheel has the row " + row);
}

void Driver::drag(QPoint from, QPoint distance, bool fling) {
    constexpr int Steps = 10;
    settle();
    QTest::mousePress(_window.windowHandle(), Qt::LeftButton, {}, from);
    for (int step = 1; step <= Steps; ++step) {
        pass(Animation::Frame);
        QTest::mouseMove(_window.windowHandle(), from + distance * step / Steps);
    }
    if (!fling)
        pass(200ms);
    QTest::mouseRelease(_window.windowHandle(), Qt::LeftButton, {}, from + distance);
    settle();
}

void Driver::swipeLeft() {
    drag({_window.width() * 9 / 10, _window.height() / 2}, {-_window.width() * 3 / 4, 0});
}

void Driver::swipeRight() {
    drag({_window.width() / 10, _window.height() / 2}, {_window.width() * 3 / 4, 0});
}

void Driver::pullToRefresh() {
    scrollBy(-qRound(scrollView().contentOffset()));
    const QRect list = sight::visibleRect(scrollView());
    drag({list.center().x(), list.top() + 20}, {0, 200});
}

void Driver::scrollBy(int distance) {
    turnWheel(scrollView(), {0, -distance}, {});
}

void Driver::scrollToEnd() {
    // Rows that are measured on the way move the end; a footer that begins to load has been reached.
    ScrollView& list = scrollView();
    bool loads = false;
    const Disposable watch =
        list.loadMoreFooter() ? list.loadMoreFooter()->stateChanges().listen([&] { loads = true; }) : Disposable();
    do
        scrollBy(list.height());
    while (!loads && list.contentOffset() < list.maxContentOffset());
}

void Driver::scrollTo(const QString& target) {
    const auto isInSight = [](const QWidget* widget) { return !sight::visibleRect(*widget).isEmpty(); };
    for (QList<QWidget*> found = matches(target); std::none_of(found.begin(), found.end(), isInSight);
         found = matches(target)) {
        const double before = scrollView().contentOffset();
        scrollBy(scrollView().height() / 2);
        if (scrollView().contentOffset() == before)
            fail(target + " is not in the list");
    }
}

QStringList Driver::texts() {
    settle();
    return sight::textsIn(_window);
}

QString Driver::text(const QString& target) {
    return sight::textsOf(find(target)).join('\n');
}

std::optional<Question::Texts> Driver::question() {
    settle();
    return Question::current() ? std::optional(Question::current()->texts()) : std::nullopt;
}

bool Driver::isLoading() {
    settle();
    const QList<QWidget*> widgets = sight::widgetsIn(_window);
    return std::any_of(widgets.begin(), widgets.end(), [](QWidget* widget) {
        const auto* overlay = dynamic_cast<ProgressHUD*>(widget);
        return overlay && overlay->isSpinner();
    });
}

QString Driver::screenName() {
    settle();
    const ScreenPtr screen = _window.visibleViewController();
    if (const auto* standIn = dynamic_cast<StandInScreen*>(screen.get()))
        return standIn->name;
    return screen ? screen->className() : QString();
}

void Driver::shot(const QString& path) {
    constexpr int Scale = 2;
    settle();
    QImage image(_window.size() * Scale, QImage::Format_RGB32);
    image.setDevicePixelRatio(Scale);
    _window.render(&image);
    if (!QDir().mkpath(QFileInfo(path).path()) || !image.save(path, "PNG"))
        fail("can't write " + path);
}

void Driver::shotAtBothWidths(const QString& stem, const std::function<bool()>& isDrawn) {
    const QSize size = _window.size();
    for (const auto& [phone, ending] : {std::pair(size, ".png"), {QSize(320, 568), "-320.png"}}) {
        _window.resize(phone);
        waitUntil(isDrawn, "the screen to be drawn");
        shot(stem + ending);
    }
    _window.resize(size);
    settle();
}

void Driver::settle() {
    const auto isBusy = [this] {
        return Animation::anyRunning() || ImageLoader::isDecoding() ||
               (_waitsForNetwork && (requestsInFlight() > 0 || _isPeerBusy()));
    };
    const auto isDone = [&] {
        if (isBusy())
            return false;
        // An answer that has come only just now may lead to more.
        runPosted();
        return !isBusy();
    };
    waitUntil(isDone, "the app to settle");
}

void Driver::wait(MainQueue::Duration duration) {
    pass(duration);
    settle();
}

void Driver::waitUntil(const std::function<bool()>& condition, const QString& what) {
    const QDeadlineTimer deadline(Patience);
    for (runPosted(); !condition(); runPosted()) {
        if (deadline.hasExpired())
            fail("waited in vain for " + what);
        // A test clock stands still while others work, so that timers don't depend on the machine's speed.
        if (_clock && Animation::anyRunning())
            _clock->advance(6 * Animation::Frame);
        else
            QThread::msleep(1);
    }
}

void Driver::fail(const QString& reason) const {
    throw DriverError((reason + "; on the screen: " + sight::textsIn(_window).join(" | ")).toStdString());
}

QList<QWidget*> Driver::matches(const QString& target) {
    settle();
    return sight::matches(_window, target);
}

QWidget& Driver::reach(QWidget& root, const QString& target, int index) {
    settle();
    QString obstacle = "is not on the screen";
    for (QWidget* widget : sight::matches(root, target)) {
        for (QWidget* outer = widget; outer; outer = outer->parentWidget())
            if (auto* list = dynamic_cast<ScrollView*>(outer);
                list && index == 0 && sight::visibleRect(*widget).isEmpty())
                list->reveal(*widget, false);
        obstacle = sight::obstacle(*widget);
        if (obstacle.isEmpty() && index-- == 0)
            return *widget;
        // A title that reads like a disabled button doesn't stand in for it.
        if (!widget->isEnabled())
            break;
    }
    fail(target + ' ' + (obstacle.isEmpty() ? "is not there that often" : obstacle));
}

void Driver::click(QPoint position) {
    QTest::mouseClick(_window.windowHandle(), Qt::LeftButton, {}, position);
    settle();
}

void Driver::turnWheel(const QWidget& widget, QPoint pixels, QPoint angle) {
    const QPoint position = sight::visibleRect(widget).center();
    QWheelEvent event(position, _window.mapToGlobal(position), pixels, angle, Qt::NoButton, Qt::NoModifier,
                      Qt::NoScrollPhase, false);
    // Qt passes only a real wheel's events up to the parents.
    QSpontaneKeyEvent::setSpontaneous(&event);
    qApp->notify(_window.windowHandle(), &event);
    settle();
}

void Driver::pass(MainQueue::Duration duration) {
    if (_clock)
        _clock->advance(duration);
    else
        QTest::qWait(int(duration.count()));
}

ScrollView& Driver::scrollView() {
    settle();
    const QList<ScrollView*> lists = reachable<ScrollView>(_window);
    if (lists.isEmpty())
        fail("nothing can be scrolled");
    return **std::max_element(lists.begin(), lists.end(), [](const ScrollView* a, const ScrollView* b) {
        return a->width() * a->height() < b->width() * b->height();
    });
}

} // namespace mirovo
