#include "app/data/Comment.h"
#include "app/data/Schedule.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/rows/ItemCell.h"
#include "app/shell/text/DateUtil.h"
#include "app/shell/text/Wording.h"
#include "app/shell/topics/TopicDetailContentView.h"
#include "app/ui/controls/StarRatingView.h"

namespace mirovo {

namespace {

/// A time slot on offer. A guest gets the button that buys a place, its host the menu that changes it.
class ScheduleCell : public ItemCell<Schedule> {
public:
    ScheduleCell() {
        action("touchBuy:", [this] { ModelCenter::sharedCenter().toPayCommand.execute(item()); });
        action("touchMenu:", [this] { ModelCenter::sharedCenter().topicDotCommand.execute(item()); });
    }

private:
    void showItem(const Schedule& slot) override {
        const QDateTime start = slot.shareTime();
        _timeLabel->setText(QStringList{DateUtil::stringWithDate(start, "MM-dd"), DateUtil::weekFromDate(start),
                                        DateUtil::stringWithDate(start, "HH:mm")}
                                .join(' '));
        _detailLabel->setText(QString("%1 · 已约%2/%3人")
                                  .arg(DateUtil::stringWithMinutes(slot.duration().toInt64()),
                                       numberText(slot.bookQty()), numberText(slot.qty())));
        _priceLabel->setText(priceText(slot.price()));

        const bool isOwn = isLoginUser(slot.userId());
        const bool isFull = slot.qty().isSet() && slot.bookQty().toInt() >= slot.qty().toInt();
        _menuBtn->setVisible(isOwn);
        _buyBtn->setHidden(isOwn);
        _buyBtn->setEnabled(!slot.buy().toBool() && !isFull);
        _buyBtn->setTitle(slot.buy().toBool() ? "已预约" : isFull ? "已约满" : "预约");
    }

    Outlet<Label> _timeLabel{this, "timeLabel"};
    Outlet<Label> _detailLabel{this, "detailLabel"};
    Outlet<Label> _priceLabel{this, "priceLabel"};
    Outlet<Button> _buyBtn{this, "buyBtn"};
    Outlet<Button> _menuBtn{this, "menuBtn"};
};

/// A topic's text.
class TopicContentCell : public NibCell {
    void shouldUpdateCellWithObject(const NINibCellObject& row) override {
        _contentView->setContentText(row.info<QString>());
    }

    Outlet<TopicDetailContentView> _contentView{this, "contentView"};
};

class CommentCell : public ItemCell<Comment> {
public:
    CommentCell() {
        action("touchHead:", [this] {
            if (item()->user())
                ModelCenter::sharedCenter().headImageCommand.execute(item()->user());
        });
    }

private:
    void showItem(const Comment& comment) override {
        const User& author = orEmpty(comment.user());
        _headBtn->setBackgroundImageWithUrl(author.avatar(), "item_avatar_default");
        _nameLabel->setText(author.nickName());
        _ratingView->setRating(comment.star().toDouble());
        _contentLabel->setText(comment.content());
        _timeLabel->setText(comment.createTime());
    }

    Outlet<Button> _headBtn{this, "headBtn"};
    Outlet<Label> _nameLabel{this, "nameLabel"};
    Outlet<StarRatingView> _ratingView{this, "ratingView"};
    Outlet<Label> _contentLabel{this, "contentLabel"};
    Outlet<Label> _timeLabel{this, "timeLabel"};
};

MIROVO_REGISTER(ScheduleCell);
MIROVO_REGISTER(TopicContentCell);
MIROVO_REGISTER(CommentCell);

} // namespace

} // namespace mirovo
