#pragma once

#include "app/ui/overlays/Overlay.h"
#include "app/ui/screens/DragRecognizer.h"
#include "app/ui/screens/Stage.h"

namespace mirovo {

/// The phone's screen: the root screen, those presented over it, and above them all whatever is added to the window
/// itself (alerts, overlays, bars). There is one at a time.
class Window : public View {
public:
    static constexpr QSize DefaultSize{375, 667};
    static constexpr QSize SmallestSize{320, 480};

    Window();
    ~Window() override;

    ScreenPtr rootViewController() const { return _screens.empty() ? nullptr : _screens.front(); }
    /// Also takes away what is presented.
    void setRootViewController(const ScreenPtr& screen);
    /// The uppermost presented screen; null when there is none.
    ScreenPtr presentedViewController() const { return _screens.size() > 1 ? _screens.back() : nullptr; }
    /// After each change of what is presented.
    Signal<Unit> presentedChanges() const { return _presentedChanges; }
    /// The screen that the user sees, inside whatever navigation and tabs hold it.
    ScreenPtr visibleViewController() const;
    StatusBarStyle statusBarStyle() const;

    void present(const ScreenPtr& screen, bool animated = true, std::function<void()> completion = {});
    /// See `ViewController::dismissViewController`. The completion runs even when there is nothing to take away.
    void dismiss(const ViewController& asking, bool animated = true, std::function<void()> completion = {});
    /// Takes away that presented screen alone, also from under others.
    void takeOut(const ViewController& screen);

    /// How much of the window's bottom the root screen's pages leave free, for a bar that is added to the window
    /// itself. Presented screens have the whole window.
    void setBottomInset(int inset);
    int bottomInsetOf(const ScreenPage& page) const;

    /// Moves the screens up (negative), out of a keyboard's way; 0 puts them back.
    int shift() const { return _stage->y(); }
    void setShift(int y) { _stage->move(0, y); }

    /// Does what a tap on the back button of the screen in front would do, if that button can be reached. A screen
    /// without a navigation bar names its own "backButton". The mouse's back button leads here.
    void goBack();

    /// Asks before something is lost that the user has written. Sends when they leave all the same.
    static Signal<Unit> askToLeave();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    /// Asks first when something would be lost. Whoever closes the window again has seen the question, and the end of
    /// the desktop's session isn't held up.
    void closeEvent(QCloseEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    friend void dropStaleTaps(const QWidget& view);
    friend void ignoreNextTaps(const QWidget& view, MainQueue::Duration rest);
    friend Signal<Unit> tapEnd();
    using Screens = std::vector<ScreenPtr>;

    /// True for a key that is meant for the whole window.
    bool takeKey(const QKeyEvent& key);
    /// The one that a tap would reach; null when there is none.
    Overlay* frontOverlay() const;
    Screens::iterator find(const ViewController& screen);
    /// Keeps them to the end of this turn, since one of them may be asking.
    void remove(Screens::iterator first, Screens::iterator last);

    Screens _screens;
    Subject<> _presentedChanges;
    int _bottomInset = 0;
    bool _isAskingToClose = false;
    bool _mayClose = false;
    std::unique_ptr<Stage> _stage;
    DragRecognizer _drags{*this};
};

Window& keyWindow();
/// `view`, or the window in place of none.
QWidget& viewOrKeyWindow(QWidget* view);
/// Call it before `view` shows something else, so that a tap only ever does what its finger came down on: a touch that
/// is under way in `view` ends without a tap, and so does the second half of a double tap.
void dropStaleTaps(const QWidget& view);
/// How soon the next tap follows one's own by accident. Whoever taps on purpose is hardly ever that quick.
constexpr auto DoubleTapTime = 300ms;
/// How late people still act on what they saw before it changed by itself.
constexpr auto ReactionTime = 500ms;
/// For the time of `rest`, one of the above, `view` only takes drags. Call it when something else has come under the
/// finger: the next tap may still be meant for what stood there before.
void ignoreNextTaps(const QWidget& view, MainQueue::Duration rest);
/// For what moves because of a tap that was made at `tappedAt`, a steady time. A finger follows an answer that comes at
/// once; later it may be on its way to what stood there before.
inline MainQueue::Duration restAfterTap(MainQueue::Duration tappedAt) {
    return MainQueue::steadyNow() - tappedAt < DoubleTapTime ? DoubleTapTime : ReactionTime;
}
/// Sends once no tap is under way, which mostly is at once.
Signal<Unit> tapEnd();
/// For an answer that puts something else under the finger and that nobody waits for: it comes after the tap under way,
/// which so isn't lost.
template <class T>
Signal<T> afterTap(const Signal<T>& answer) {
    return answer.flatMap([](const T& value) { return tapEnd().map([value] { return value; }); });
}
/// The size of the phone's screen, which is the window's and never the desktop's.
QSize screenSize();

} // namespace mirovo
