#pragma once

#include "app/ui/overlays/ProgressHUD.h"
#include "app/ui/tables/EmptyView.h"
#include "app/ui/tables/RefreshControl.h"

namespace mirovo {

/// Decides, for all screens, what loading and an empty list look like.
class AnimationFactoryProtocol {
public:
    virtual ~AnimationFactoryProtocol() = default;

    virtual std::unique_ptr<RefreshControl> createRefreshHeader() const = 0;
    virtual std::unique_ptr<RefreshControl> createRefreshFooter() const = 0;
    /// The overlay lies in `view` and doesn't show yet.
    virtual ProgressHUD& createRefreshHUDForView(QWidget& view) const = 0;
    virtual EmptyTitle createTitleForEmpty() const = 0;
    virtual QImage createImageForEmpty() const = 0;
};

class AnimationFactory : public AnimationFactoryProtocol {
public:
    std::unique_ptr<RefreshControl> createRefreshHeader() const override;
    std::unique_ptr<RefreshControl> createRefreshFooter() const override;
    ProgressHUD& createRefreshHUDForView(QWidget& view) const override;
    EmptyTitle createTitleForEmpty() const override;
    QImage createImageForEmpty() const override;
};

} // namespace mirovo
