#pragma once

#include "app/ui/overlays/Question.h"
#include "app/ui/screens/Window.h"

#include <stdexcept>

namespace mirovo {

class ScrollView;

/// The driver couldn't do what a person was to do. The text says why, and what is on the screen.
class DriverError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

/// Uses the app as a person does: with the mouse and the keyboard, and only on what can be seen and reached.
///
/// A target is a whole text on the screen (a title, a placeholder) or the name of a widget in its form. Before and
/// after each step the driver lets the app settle: animations run out and requests are answered.
class Driver {
public:
    /// Shows the window. With a test clock no real time passes for animations and timers: the driver
    /// advances that clock while something moves, and in `wait`.
    explicit Driver(Window& window, TestClock* clock = nullptr);

    /// `index` chooses among several that can be reached, in reading order. What lies outside a scroll view is
    /// scrolled to, as long as it has a widget; see `scrollTo`.
    void tap(const QString& target, int index = 0);
    void tapAt(QPoint position);
    /// The second tap comes to the same place, whatever lies there by then.
    void tapTwice(const QString& target);
    /// A tap whose finger is down while `meanwhile` happens, and moves a little before it lifts.
    void tapDuring(const QString& target, const std::function<void()>& meanwhile);
    /// Taps the field, and types `text`, key by key, over what it holds.
    void type(const QString& target, const QString& text);
    /// Taps the field, and adds `text` at its end in one piece.
    void paste(const QString& target, const QString& text);
    void press(Qt::Key key);
    void back() { tap("backButton"); }
    /// Taps a button of the alert or action sheet in front.
    void answer(const QString& button);
    /// Turns a picker's wheel to a row. Without a column, the first that has such a row.
    void pick(const QString& row, int column = -1);

    /// Drags by `distance`; the finger rests before it lifts, unless it flings.
    void drag(QPoint from, QPoint distance, bool fling = false);
    void swipeLeft();
    void swipeRight();
    void pullToRefresh();
    /// With the mouse wheel, in the scroll view in front; positive is towards the end.
    void scrollBy(int distance);
    void scrollToEnd();
    /// Scrolls down until the target is in sight.
    void scrollTo(const QString& target);

    /// All texts in sight, in reading order.
    QStringList texts();
    bool sees(const QString& text) { return texts().contains(text); }
    /// The text of the widget with that name.
    QString text(const QString& target);
    /// A widget that shows, reachable or not.
    template <class Widget = QWidget>
    Widget& find(const QString& target) {
        for (QWidget* widget : matches(target))
            if (auto* typed = dynamic_cast<Widget*>(widget))
                return *typed;
        fail(target + " is not on the screen");
    }
    /// The alert or action sheet in front.
    std::optional<Question::Texts> question();
    bool isLoading();
    /// The class of the screen that shows, or the name of the one that a stand-in replaces.
    QString screenName();
    /// Writes a PNG of the window, with two pixels for each point.
    void shot(const QString& path);
    /// Writes `stem`.png, and `stem`-320.png as on a narrow phone. `isDrawn` is for what another process paints.
    void shotAtBothWidths(
        const QString& stem, const std::function<bool()>& isDrawn = [] { return true; });

    void settle();
    /// Lets time pass on the app's clock.
    void wait(MainQueue::Duration duration);
    void waitUntil(const std::function<bool()>& condition, const QString& what);
    /// Turn it off to look at the app while a request is under way.
    void setWaitsForNetwork(bool waits) { _waitsForNetwork = waits; }
    /// The app knows its own requests, but not what a connection to this peer still has to bring.
    void alsoWaitFor(std::function<bool()> isPeerBusy) { _isPeerBusy = std::move(isPeerBusy); }
    /// For when the test clock is to end before the driver.
    void useRealTime() { _clock = nullptr; }

private:
    [[noreturn]] void fail(const QString& reason) const;
    QList<QWidget*> matches(const QString& target);
    QWidget& reach(QWidget& root, const QString& target, int index);
    void click(QPoint position);
    void turnWheel(const QWidget& widget, QPoint pixels, QPoint angle);
    void pass(MainQueue::Duration duration);
    ScrollView& scrollView();

    Window& _window;
    TestClock* _clock;
    bool _waitsForNetwork = true;
    std::function<bool()> _isPeerBusy = [] { return false; };
};

} // namespace mirovo
