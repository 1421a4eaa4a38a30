#pragma once

#include "app/base/Subject.h"
#include "app/ui/forms/Registry.h"
#include "app/ui/views/Geometry.h"
#include "app/ui/views/View.h"

#include <QPointer>

namespace mirovo {

class AnimationFactoryProtocol;
class NavigationBar;
class NavigationController;
class ScreenPage;
class ScrollView;
class TabBarController;

enum class Appearance { Hidden, Appearing, Visible, Disappearing };
enum class StatusBarStyle { Default, LightContent };

/// A screen: it owns a view, hears when that comes and goes, and may hold other screens.
///
/// Screens are shared (`loadFromNibFile<LoginVC>()`), and as a rule only their container holds them. One that is popped
/// or dismissed lives until it has left the screen, and at least to the end of the present turn of the main loop.
class ViewController : public FormOwner, public std::enable_shared_from_this<ViewController> {
public:
    using Completion = std::function<void()>;

    ViewController();
    ~ViewController() override;

    /// Loads the form and calls `viewDidLoad` when first asked.
    View& view();
    bool isViewLoaded() const { return _viewLoaded; }

    /// What the navigation bar shows; a form gives it as the root's windowTitle.
    QString title() const { return _title; }
    void setTitle(const QString& title);
    virtual StatusBarStyle preferredStatusBarStyle() const { return StatusBarStyle::LightContent; }

    // Containers. Each answer is null where there is none.
    ViewController* parentViewController() const { return _parent; }
    NavigationController* navigationController() const;
    TabBarController* tabBarController() const;
    const std::vector<ScreenPtr>& childViewControllers() const { return _children; }
    /// The child comes and goes with this screen; where its view lies is this screen's business.
    void addChildViewController(const ScreenPtr& child);
    void removeChildViewController(const ScreenPtr& child);

    // Navigation. Without a navigation controller, pushing and popping do nothing.
    void push(const ScreenPtr& screen, bool animated = true);
    void pushHidingTabBar(const ScreenPtr& screen);
    /// Pops this screen, if it is the one on top.
    void popSelf(bool animated = true);
    bool hidesBottomBarWhenPushed() const { return _hidesBottomBar; }
    void setHidesBottomBarWhenPushed(bool hides) { _hidesBottomBar = hides; }
    /// Each screen has a bar of its own, so what it changes there needs no undoing.
    NavigationBar& navigationBar();
    /// Hide it to make the bar clear. Null until it is asked for in a navigation controller.
    View* navigationBarBackgroundView();

    /// Shows `screen` over everything. Asked for during another move, it follows that.
    void presentViewController(const ScreenPtr& screen, bool animated = true, Completion completion = {});
    /// Takes away what is presented over this screen, or else the presented screen that this is or lies in.
    void dismissViewController(bool animated = true, Completion completion = {});

    /// Subscriptions and timers that end with the screen.
    DisposeBag& bag() { return _bag; }
    DisposeBag::Key addDisposable(Disposable disposable) { return _bag.add(std::move(disposable)); }
    Disposable removeDisposable(DisposeBag::Key key) { return _bag.remove(key); }

    /// What a loading overlay keeps touches from. `Page` includes the way back: for a long text that the user has
    /// written, which must still be there when the call fails.
    enum class Cover { View, Page };

    /// Lays a loading overlay over the view. Each needs its own `endLoading`, which does nothing without one.
    void beginLoading();
    void endLoading();
    /// `call` under an overlay, which goes before the subscriber hears of the call's first value or its end.
    template <class T>
    Signal<T> whileLoading(const Signal<T>& call, Cover cover = Cover::View) {
        return Signal<T>([this, call, cover](const Sink<T>& sink) {
            const Completion end = beginOwnLoading(cover);
            sink.onDispose(end);
            call.onValue(end).finally(end).feed(sink);
        });
    }

    /// Runs `call` under the overlay, unless the one before is still under way. `onDone` takes its value, so it never
    /// runs for a call that met an expired login. The service does what it was asked even if the user goes back
    /// meanwhile, so the screen is kept until it has acted on the answer.
    template <class T>
    void submit(const Signal<T>& call, std::type_identity_t<Handler<T>> onDone = {}, Cover cover = Cover::View) {
        endEditing(view());
        if (std::exchange(_submitting, true))
            return;
        whileLoading(call, cover)
            .finally([this, kept = shared_from_this()] { _submitting = false; })
            .subscribe(windowOwner(), std::move(onDone));
    }

    /// Whether a call of `submit` is under way.
    bool isSubmitting() const { return _submitting; }

    // Pull to refresh and load more. What concerns a control that isn't installed does nothing.
    static const AnimationFactoryProtocol* animationFactory();
    static void setAnimationFactory(std::shared_ptr<const AnimationFactoryProtocol> factory);
    ScrollView* animationScrollView() const;
    void setAnimationScrollView(ScrollView* scrollView);
    void setupAnimationWithScrollView(ScrollView& scrollView, bool shouldRefresh, bool shouldLoadMore);
    void setupRefreshAction(std::function<void()> action);
    void setupLoadMoreAction(std::function<void()> action);
    void beginRefresh();
    void endRefresh();
    void beginLoadMore();
    void endLoadMore();

    // For containers.
    Appearance appearance() const { return _appearance; }
    /// Each new appearance, right after its hook.
    Signal<Appearance> appearanceChanges() const { return _appearanceChanges; }
    /// Calls the hooks that lie on the way to `target`, each before those of the children.
    void setAppearance(Appearance target);
    /// The view with its navigation bar.
    ScreenPage& page();
    /// Whether the end of the app would lose what the user has written, here or in a child. What is being sent counts
    /// too, since its request would end with the app.
    bool holdsUnsavedChanges() const;

protected:
    virtual void viewDidLoad() {}
    virtual void viewWillAppear() {}
    /// Once, right after the first `viewWillAppear`.
    virtual void viewWillFirstAppear() {}
    virtual void viewDidAppear() {}
    virtual void viewWillDisappear() {}
    virtual void viewDidDisappear() {}
    /// After the view got a new size.
    virtual void viewDidLayoutSubviews() {}
    /// Whether the user has written something that leaving would lose. The back arrow then asks first; a screen that
    /// closes by itself doesn't.
    virtual bool hasUnsavedChanges() const { return false; }

    /// Tells the children; a container that shows only some of them tells only those.
    virtual void forwardAppearance();
    /// Takes the place of all children, and tells them nothing.
    void setChildViewControllers(std::vector<ScreenPtr> children);
    QWidget& formRoot() override;

private:
    class RootView;

    void enter(Appearance appearance, void (ViewController::*hook)());
    void goBack();
    Completion beginOwnLoading(Cover cover);
    static Owner windowOwner();

    QPointer<View> _view;
    QPointer<ScreenPage> _page;
    QPointer<View> _barBackground;
    QPointer<QWidget> _animationScrollView;
    ViewController* _parent = nullptr;
    std::vector<ScreenPtr> _children;
    QString _title;
    Appearance _appearance = Appearance::Hidden;
    bool _viewLoaded = false;
    bool _hasAppeared = false;
    bool _hidesBottomBar = false;
    bool _submitting = false;
    Subject<Appearance> _appearanceChanges;
    DisposeBag _bag;
};

} // namespace mirovo
