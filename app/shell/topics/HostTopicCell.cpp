#include "app/data/Topic.h"
#include "app/shell/rows/ItemCell.h"
#include "app/shell/text/Wording.h"
#include "app/ui/controls/StarRatingView.h"

namespace mirovo {

namespace {

/// One topic among those of a host who is named elsewhere on the screen.
class HostTopicCell : public ItemCell<Topic> {
    void showItem(const Topic& topic) override {
        _titleLabel->setText(listedTitle(topic));
        _contentLabel->setText(topic.content().simplified());
        _ratingView->setRating(topic.star().toDouble());
        _seenLabel->setText(numberText(topic.seenQty()) + "人见过");
        _commentLabel->setText(numberText(topic.commentQty()) + "条评价");
    }

    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<Label> _contentLabel{this, "contentLabel"};
    Outlet<StarRatingView> _ratingView{this, "ratingView"};
    Outlet<Label> _seenLabel{this, "seenLabel"};
    Outlet<Label> _commentLabel{this, "commentLabel"};
};

MIROVO_REGISTER(HostTopicCell);

} // namespace

} // namespace mirovo
