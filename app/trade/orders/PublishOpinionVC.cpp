#include "app/trade/orders/PublishOpinionVC.h"

#include "app/data/Opinion.h"
#include "app/data/Topic.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/rows/ItemCell.h"
#include "app/shell/text/Wording.h"

namespace mirovo {

MIROVO_REGISTER(PublishOpinionVC);

PublishOpinionVC::PublishOpinionVC(Ref<Order> order) : _order(std::move(order)) {
    action("touchHead:", [this] { open(*this, route::UserPage{_order->sellerId()}); });
    action("touchPublish:", &PublishOpinionVC::publish);
}

void PublishOpinionVC::viewDidLoad() {
    leaveWithUser(*this);
    _titleLabel->setText(_order->topicTitle());
    _nameLabel->setText(_order->sellerName());
    _ratingView->setRating(StarRatingView::MaxRating);
    // The order's own texts stand where the topic is gone.
    topicWithId(_order->orderTopicId())->topicInfo().subscribe(bag(), [this](const Ref<Topic>& topic) {
        const User& host = orEmpty(topic->user());
        _headBtn->setBackgroundImageWithUrl(host.avatar(), "item_avatar_default");
        _nameLabel->setText(joinPresent({host.name(), host.idInfo()}, " · "));
    });
}

bool PublishOpinionVC::hasUnsavedChanges() const {
    return !_contentView->text().isEmpty() || _ratingView->rating() != StarRatingView::MaxRating;
}

void PublishOpinionVC::publish() {
    if (_contentView->text().trimmed().isEmpty())
        return Alert::show("温馨提示", "请输入评价内容", "好的");
    if (!requireLogin(*this))
        return;
    const auto publishing =
        Opinion::shareOpinionWithOrderNO(_order->orderNO(), int(_ratingView->rating()), _contentView->text());
    const auto leave = [this] {
        popSelf();
        HUDUtil::showTextView(nullptr, "评价成功");
    };
    submit(publishing.onError(reportChange("评价", "我的评价")), leave, Cover::Page);
}

} // namespace mirovo
