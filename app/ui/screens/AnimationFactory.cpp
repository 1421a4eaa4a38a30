#include "app/ui/screens/AnimationFactory.h"

namespace mirovo {

std::unique_ptr<RefreshControl> AnimationFactory::createRefreshHeader() const {
    return std::make_unique<RefreshControl>(
        RefreshControl::Texts{.idle = "下拉可以刷新", .pulling = "松开立即刷新", .refreshing = "正在刷新…"});
}

std::unique_ptr<RefreshControl> AnimationFactory::createRefreshFooter() const {
    return std::make_unique<RefreshControl>(
        RefreshControl::Texts{.idle = "上拉加载更多", .refreshing = "正在加载…", .noMoreData = "没有更多了"});
}

ProgressHUD& AnimationFactory::createRefreshHUDForView(QWidget& view) const {
    return *new ProgressHUD(view);
}

EmptyTitle AnimationFactory::createTitleForEmpty() const {
    return {.text = "暂无资料", .font = theme::font(16)};
}

QImage AnimationFactory::createImageForEmpty() const {
    return {};
}

} // namespace mirovo
