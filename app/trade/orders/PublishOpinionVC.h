#pragma once

#include "app/data/Order.h"
#include "app/ui/Screen.h"
#include "app/ui/controls/StarRatingView.h"

namespace mirovo {

/// The form in which a guest evaluates the meeting of an order.
class PublishOpinionVC : public ViewController {
public:
    explicit PublishOpinionVC(Ref<Order> order = {});

private:
    void viewDidLoad() override;
    bool hasUnsavedChanges() const override;
    void publish();

    Outlet<Button> _headBtn{this, "headBtn"};
    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<Label> _nameLabel{this, "nameLabel"};
    Outlet<StarRatingView> _ratingView{this, "ratingView"};
    Outlet<TextView> _contentView{this, "contentView"};
    Ref<Order> _order;
};

} // namespace mirovo
