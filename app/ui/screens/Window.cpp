#include "app/ui/screens/Window.h"

#include "app/ui/containers/ContainerController.h"
#include "app/ui/containers/ScreenPage.h"
#include "app/ui/overlays/Alert.h"

#include <QApplication>
#include <QWindow>

#include <stdexcept>

namespace mirovo {

namespace {

Window* theWindow = nullptr;

const Question::Texts leaveQuestion{"温馨提示", "内容还没有提交，确定要离开吗？", "继续填写", {"离开"}};

/// Hears that the app is to end before Qt closes the windows for it.
class QuitWatcher : public QObject {
public:
    QuitWatcher(QObject* parent, std::function<void()> quitting) : QObject(parent), _quitting(std::move(quitting)) {
        qApp->installEventFilter(this);
    }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::Quit)
            _quitting();
        return false;
    }

    std::function<void()> _quitting;
};

} // namespace

Window::Window() {
    theme::install();
    theWindow = this;
    setWindowTitle("Mirovo");
    setBackgroundColor(theme::White);
    setMinimumSize(SmallestSize);
    resize(DefaultSize);
    // A tap beside a text field ends the editing, and no field starts out with the focus.
    setFocusPolicy(Qt::ClickFocus);
    setFocus();

    windowHandle()->installEventFilter(this);
    new QuitWatcher(this, [this] {
        _mayClose = true;
        // Another window may refuse the end, and the app then goes on.
        MainQueue::post(this, [this] { _mayClose = false; });
    });

    _stage = std::make_unique<Stage>();
    _stage->setParent(this);
    _stage->resize(size());
    _stage->setAppearance(Appearance::Visible);
}

Window::~Window() {
    _stage.reset();
    _screens.clear();
    if (theWindow == this)
        theWindow = nullptr;
}

void Window::setRootViewController(const ScreenPtr& screen) {
    MainQueue::post(_stage.get(), [kept = std::exchange(_screens, {screen})] {});
    _stage->show(screen, Stage::Motion::None);
    _presentedChanges.send();
}

ScreenPtr Window::visibleViewController() const {
    ScreenPtr screen = _screens.empty() ? nullptr : _screens.back();
    while (const auto* container = dynamic_cast<ContainerController*>(screen.get())) {
        if (!container->shownViewController())
            break;
        screen = container->shownViewController();
    }
    return screen;
}

StatusBarStyle Window::statusBarStyle() const {
    const ScreenPtr screen = visibleViewController();
    return screen ? screen->preferredStatusBarStyle() : StatusBarStyle::Default;
}

void Window::present(const ScreenPtr& screen, bool animated, std::function<void()> completion) {
    _screens.push_back(screen);
    _stage->show(screen, animated ? Stage::Motion::Cover : Stage::Motion::None, std::move(completion));
    _presentedChanges.send();
}

void Window::dismiss(const ViewController& asking, bool animated, std::function<void()> completion) {
    const ViewController* outermost = &asking;
    while (outermost->parentViewController())
        outermost = outermost->parentViewController();
    const auto own = find(*outermost);
    if (own == _screens.end() || _screens.size() == 1)
        return completion ? completion() : void();

    remove(own + 1 == _screens.end() ? own : own + 1, _screens.end());
    _stage->show(_screens.back(), animated ? Stage::Motion::Uncover : Stage::Motion::None, std::move(completion));
    _presentedChanges.send();
}

void Window::takeOut(const ViewController& screen) {
    if (presentedViewController().get() == &screen)
        return dismiss(screen);
    if (const auto own = find(screen); own != _screens.end() && own != _screens.begin())
        remove(own, own + 1);
}

Window::Screens::iterator Window::find(const ViewController& screen) {
    return std::find_if(_screens.begin(), _screens.end(), [&](const ScreenPtr& each) { return each.get() == &screen; });
}

void Window::remove(Screens::iterator first, Screens::iterator last) {
    MainQueue::post(_stage.get(), [kept = Screens(first, last)] {});
    _screens.erase(first, last);
}

void Window::setBottomInset(int inset) {
    _bottomInset = inset;
    QList<QPointer<ScreenPage>> pages;
    for (QWidget* widget : findChildren<QWidget*>())
        if (auto* page = dynamic_cast<ScreenPage*>(widget))
            pages << page;
    // A list that is given another height drops rows.
    for (const QPointer<ScreenPage>& page : pages)
        if (page)
            page->arrange();
}

int Window::bottomInsetOf(const ScreenPage& page) const {
    const ScreenPtr root = rootViewController();
    return root && root->isViewLoaded() && root->view().isAncestorOf(&page) ? _bottomInset : 0;
}

void Window::goBack() {
    QList<Button*> candidates;
    for (QWidget* widget : findChildren<QWidget*>()) {
        if (const auto* bar = dynamic_cast<NavigationBar*>(widget))
            candidates << &bar->wayBack();
        else if (auto* button = dynamic_cast<Button*>(widget); button && button->objectName() == "backButton")
            candidates << button;
    }
    for (Button* button : candidates)
        if (childAt(button->mapTo(this, button->rect().center())) == button)
            return button->click();
}

bool Window::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::KeyPress)
        return takeKey(static_cast<const QKeyEvent&>(*event));
    if (event->type() != QEvent::MouseButtonPress || static_cast<QMouseEvent*>(event)->button() != Qt::BackButton)
        return false;
    goBack();
    return true;
}

// Escape never leaves a screen: it is also the key that ends a composition of the input method, and one press too many
// would throw away what was written.
bool Window::takeKey(const QKeyEvent& key) {
    // A field's menu has the keyboard while it is open.
    if (QApplication::activePopupWidget())
        return false;
    const bool isEnter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    if (key.isAutoRepeat() || (key.key() != Qt::Key_Escape && !isEnter))
        return false;
    Overlay* const front = frontOverlay();
    if (!isEnter) {
        front ? front->cancel() : setFocus();
        return true;
    }
    auto* const question = dynamic_cast<Question*>(front);
    if (!question)
        return false;
    question->takeOnlyButton();
    return true;
}

Overlay* Window::frontOverlay() const {
    for (QWidget* widget : findChildren<QWidget*>()) {
        auto* overlay = dynamic_cast<Overlay*>(widget);
        const QWidget* hit = overlay && !overlay->isLeaving() && overlay->isVisible()
                                 ? childAt(overlay->mapTo(this, overlay->rect().center()))
                                 : nullptr;
        if (hit && (hit == overlay || overlay->isAncestorOf(hit)))
            return overlay;
    }
    return nullptr;
}

void Window::resizeEvent(QResizeEvent*) {
    if (_stage)
        _stage->resize(size());
}

// The question may still wait behind another alert, and then the user doesn't know of it.
void Window::closeEvent(QCloseEvent* event) {
    const Question* const front = Question::current();
    const bool wasAsked = front && front->texts() == leaveQuestion;
    if (_mayClose || wasAsked || std::ranges::none_of(_screens, &ViewController::holdsUnsavedChanges))
        return event->accept();
    event->ignore();
    // A desktop's taskbar closes minimised windows too, and the question must be seen.
    setWindowState((windowState() & ~Qt::WindowMinimized) | Qt::WindowActive);
    if (std::exchange(_isAskingToClose, true))
        return;
    Alert::ask(leaveQuestion).subscribe(this, [this](int button) {
        _isAskingToClose = false;
        _mayClose = button == 1;
        if (_mayClose)
            close();
        _mayClose = false;
    });
}

Signal<Unit> Window::askToLeave() {
    return Alert::ask(leaveQuestion).filter([](int button) { return button == 1; }).toUnit();
}

// The tab key must not lead to a field under an alert or a sheet.
bool Window::focusNextPrevChild(bool next) {
    return Question::current() || View::focusNextPrevChild(next);
}

Window& keyWindow() {
    if (!theWindow)
        throw std::logic_error("there is no window");
    return *theWindow;
}

QWidget& viewOrKeyWindow(QWidget* view) {
    return view ? *view : keyWindow();
}

void dropStaleTaps(const QWidget& view) {
    if (theWindow)
        theWindow->_drags.dropStaleTaps(view);
}

void ignoreNextTaps(const QWidget& view, MainQueue::Duration rest) {
    if (theWindow)
        theWindow->_drags.ignoreNextTaps(view, rest);
}

Signal<Unit> tapEnd() {
    return theWindow ? theWindow->_drags.tapEnd() : Signal<Unit>::just({});
}

QSize screenSize() {
    return theWindow ? theWindow->size() : Window::DefaultSize;
}

} // namespace mirovo
