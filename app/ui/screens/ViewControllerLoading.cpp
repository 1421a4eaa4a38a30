#include "app/ui/containers/ScreenPage.h"
#include "app/ui/screens/AnimationFactory.h"
#include "app/ui/screens/ViewController.h"
#include "app/ui/tables/ScrollView.h"

namespace mirovo {

// The part of ViewController that shows that something loads.

namespace {

std::shared_ptr<const AnimationFactoryProtocol>& sharedFactory() {
    static std::shared_ptr<const AnimationFactoryProtocol> factory;
    return factory;
}

ProgressHUD* showOverlay(View& view) {
    ProgressHUD* overlay = sharedFactory() ? &sharedFactory()->createRefreshHUDForView(view) : nullptr;
    if (overlay)
        overlay->show(true);
    return overlay;
}

RefreshControl* headerOf(ScrollView* scrollView) {
    return scrollView ? scrollView->refreshHeader() : nullptr;
}

RefreshControl* footerOf(ScrollView* scrollView) {
    return scrollView ? scrollView->loadMoreFooter() : nullptr;
}

} // namespace

const AnimationFactoryProtocol* ViewController::animationFactory() {
    return sharedFactory().get();
}

void ViewController::setAnimationFactory(std::shared_ptr<const AnimationFactoryProtocol> factory) {
    sharedFactory() = std::move(factory);
}

void ViewController::beginLoading() {
    showOverlay(view());
}

void ViewController::endLoading() {
    ProgressHUD::hideHUDForView(view(), true);
}

ViewController::Completion ViewController::beginOwnLoading(Cover cover) {
    return [overlay = QPointer<ProgressHUD>(showOverlay(cover == Cover::Page ? page() : view()))] {
        if (overlay)
            overlay->hide(true);
    };
}

ScrollView* ViewController::animationScrollView() const {
    return static_cast<ScrollView*>(_animationScrollView.get());
}

void ViewController::setAnimationScrollView(ScrollView* scrollView) {
    _animationScrollView = scrollView;
}

void ViewController::setupAnimationWithScrollView(ScrollView& scrollView, bool shouldRefresh, bool shouldLoadMore) {
    setAnimationScrollView(&scrollView);
    if (animationFactory() && shouldRefresh)
        scrollView.setRefreshHeader(animationFactory()->createRefreshHeader());
    if (animationFactory() && shouldLoadMore)
        scrollView.setLoadMoreFooter(animationFactory()->createRefreshFooter());
}

void ViewController::setupRefreshAction(std::function<void()> action) {
    if (RefreshControl* header = headerOf(animationScrollView()))
        header->setAction(std::move(action));
}

void ViewController::setupLoadMoreAction(std::function<void()> action) {
    if (RefreshControl* footer = footerOf(animationScrollView()))
        footer->setAction(std::move(action));
}

void ViewController::beginRefresh() {
    if (RefreshControl* header = headerOf(animationScrollView()))
        header->beginRefreshing();
}

void ViewController::endRefresh() {
    if (RefreshControl* header = headerOf(animationScrollView()))
        header->endRefreshing();
}

void ViewController::beginLoadMore() {
    if (RefreshControl* footer = footerOf(animationScrollView()))
        footer->beginRefreshing();
}

void ViewController::endLoadMore() {
    if (RefreshControl* footer = footerOf(animationScrollView()); footer && footer->isRefreshing())
        footer->endRefreshing();
}

} // namespace mirovo
