#include "app/ui/screens/ViewController.h"

#include "app/ui/containers/NavigationController.h"
#include "app/ui/containers/ScreenPage.h"
#include "app/ui/containers/TabBarController.h"
#include "app/ui/screens/Window.h"

namespace mirovo {

namespace {

template <class Container>
Container* nearest(ViewController* screen) {
    while (screen && !dynamic_cast<Container*>(screen))
        screen = screen->parentViewController();
    return static_cast<Container*>(screen);
}

} // namespace

class ViewController::RootView : public View {
public:
    explicit RootView(ViewController& owner) : _owner(owner) {
        setBackgroundColor(theme::White);
        resize(screenSize());
    }

protected:
    bool event(QEvent* event) override {
        const bool handled = View::event(event);
        if (event->type() == QEvent::Resize && _owner._viewLoaded)
            _owner.viewDidLayoutSubviews();
        else if (event->type() == QEvent::WindowTitleChange)
            _owner.setTitle(windowTitle());
        return handled;
    }

private:
    ViewController& _owner;
};

ViewController::ViewController() = default;

ViewController::~ViewController() {
    _bag.clear();
    _viewLoaded = false;
    for (const ScreenPtr& child : _children) {
        child->_parent = nullptr;
        // Somebody else may still hold the child, and with it its view.
        if (child->_view && _view && child->_view->parent() != child->_page && _view->isAncestorOf(child->_view))
            child->_view->setParent(nullptr);
    }
    delete _view;
    delete _page;
}

View& ViewController::view() {
    loadForm();
    formRoot();
    if (!std::exchange(_viewLoaded, true))
        viewDidLoad();
    return *_view;
}

QWidget& ViewController::formRoot() {
    if (!_view)
        _view = new RootView(*this);
    return *_view;
}

ScreenPage& ViewController::page() {
    if (!_page) {
        _page = new ScreenPage;
        _page->bar().setTitle(_title);
        _page->bar().backTapped().subscribe(_bag, [this] { goBack(); });
    }
    return *_page;
}

void ViewController::setTitle(const QString& title) {
    _title = title;
    if (_page)
        _page->bar().setTitle(title);
}

NavigationController* ViewController::navigationController() const {
    return nearest<NavigationController>(_parent);
}

TabBarController* ViewController::tabBarController() const {
    return nearest<TabBarController>(_parent);
}

void ViewController::addChildViewController(const ScreenPtr& child) {
    child->_parent = this;
    _children.push_back(child);
    child->setAppearance(_appearance);
}

void ViewController::removeChildViewController(const ScreenPtr& child) {
    const ScreenPtr kept = child;
    if (std::erase(_children, kept) == 0)
        return;
    kept->setAppearance(Appearance::Hidden);
    kept->_parent = nullptr;
    if (kept->_view)
        kept->_view->setParent(nullptr);
    MainQueue::post(_bag, [kept] {});
}

void ViewController::setChildViewControllers(std::vector<ScreenPtr> children) {
    for (const ScreenPtr& child : _children)
        if (child->_parent == this)
            child->_parent = nullptr;
    // One that is let go may be the caller.
    MainQueue::post(_bag, [kept = std::exchange(_children, std::move(children))] {});
    for (const ScreenPtr& child : _children)
        child->_parent = this;
}

void ViewController::push(const ScreenPtr& screen, bool animated) {
    if (NavigationController* navigation = navigationController())
        navigation->pushViewController(screen, animated);
}

void ViewController::pushHidingTabBar(const ScreenPtr& screen) {
    screen->setHidesBottomBarWhenPushed(true);
    push(screen);
}

Owner ViewController::windowOwner() {
    return &keyWindow();
}

void ViewController::popSelf(bool animated) {
    if (NavigationController* navigation = navigationController();
        navigation && navigation->topViewController().get() == this)
        navigation->popViewController(animated);
}

void ViewController::goBack() {
    // What has been submitted reaches the service also without this screen.
    if (_submitting || !hasUnsavedChanges())
        return popSelf();
    Window::askToLeave().subscribe(_bag, [this] { popSelf(); });
}

bool ViewController::holdsUnsavedChanges() const {
    return (_viewLoaded && hasUnsavedChanges()) ||
           std::ranges::any_of(_children, [](const ScreenPtr& child) { return child->holdsUnsavedChanges(); });
}

NavigationBar& ViewController::navigationBar() {
    return page().bar();
}

View* ViewController::navigationBarBackgroundView() {
    // Remembered, because a popped screen has lost its container by the time that it hears of its disappearance.
    if (const NavigationController* navigation = navigationController())
        _barBackground =
            _parent == navigation ? &navigationBar().backgroundView() : _parent->navigationBarBackgroundView();
    return _barBackground;
}

void ViewController::presentViewController(const ScreenPtr& screen, bool animated, Completion completion) {
    keyWindow().present(screen, animated, std::move(completion));
}

void ViewController::dismissViewController(bool animated, Completion completion) {
    keyWindow().dismiss(*this, animated, std::move(completion));
}

void ViewController::setAppearance(Appearance target) {
    using enum Appearance;
    const auto shows = [](Appearance appearance) { return appearance == Appearing || appearance == Visible; };
    if (shows(target) && !shows(_appearance)) {
        view();
        enter(Appearing, &ViewController::viewWillAppear);
    } else if (!shows(target) && shows(_appearance)) {
        enter(Disappearing, &ViewController::viewWillDisappear);
    }
    if (target == Visible && _appearance == Appearing)
        enter(Visible, &ViewController::viewDidAppear);
    else if (target == Hidden && _appearance == Disappearing)
        enter(Hidden, &ViewController::viewDidDisappear);
}

void ViewController::enter(Appearance appearance, void (ViewController::*hook)()) {
    _appearance = appearance;
    (this->*hook)();
    if (appearance == Appearance::Appearing && !std::exchange(_hasAppeared, true))
        viewWillFirstAppear();
    _appearanceChanges.send(appearance);
    forwardAppearance();
}

void ViewController::forwardAppearance() {
    for (const ScreenPtr& child : std::vector(_children))
        if (child->_parent == this)
            child->setAppearance(_appearance);
}

} // namespace mirovo
