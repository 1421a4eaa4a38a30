#include "app/data/Dynamic.h"
#include "app/data/Opinion.h"
#include "app/data/Topic.h"
#include "app/shell/bases/PagedListVC.h"
#include "app/shell/rows/ItemCell.h"
#include "app/shell/text/DateUtil.h"
#include "app/shell/topics/MeetingFactsView.h"
#include "app/ui/controls/StarRatingView.h"

namespace mirovo {

namespace {

/// Who bought or evaluated which meeting.
class DynamicCell : public ItemCell<Dynamic> {
public:
    DynamicCell() {
        const ModelCenter& center = ModelCenter::sharedCenter();
        action("touchAvatarBtn:",
               [this, &center] { center.headImageCommand.execute(orEmpty(item()->user()).personId()); });
        action("touchTopicAvatarBtn:", [this, &center] { center.headImageCommand.execute(host().personId()); });
        action("touchTopic:", [this, &center] { center.messageTopicCommand.execute(item()->topic()); });
    }

private:
    const User& host() const { return orEmpty(orEmpty(item()->topic()).user()); }

    void showItem(const Dynamic& entry) override {
        const User& user = orEmpty(entry.user());
        const bool isPurchase = entry.status() == 1;
        _avatarBtn->setBackgroundImageWithUrl(user.avatar(), "Icon_MineInfo");
        _nameLabel->setText(user.nickName());
        _userVipImage->setVisible(user.isApprovedHost());
        _opinionStatus->setText(isPurchase ? "购买" : "评价");
        _opinionTime->setText(DateUtil::descriptionFromDate(entry.createTime()));
        _starRatingView->setHidden(isPurchase);
        _starRatingView->setRating(orEmpty(entry.opinion()).star().toDouble());
        _opinionContentLabel->setHidden(isPurchase);
        _opinionContentLabel->setText(orEmpty(entry.opinion()).content());

        const Topic& topic = orEmpty(entry.topic());
        _titleLabel->setText(topic.title());
        _topicAvatarBtn->setBackgroundImageWithUrl(host().avatar(), "Icon_Live");
        _sellerName->setText(host().name());
        _factsView->setFacts(topic.actionTime(), topic.talkTime(), topic.number());
    }

    Outlet<Button> _avatarBtn{this, "avatarBtn"};
    Outlet<Label> _nameLabel{this, "nameLabel"};
    Outlet<ImageView> _userVipImage{this, "userVipImage"};
    Outlet<Label> _opinionStatus{this, "opinionStatus"};
    Outlet<Label> _opinionTime{this, "opinionTime"};
    Outlet<StarRatingView> _starRatingView{this, "starRatingView"};
    Outlet<Label> _opinionContentLabel{this, "opinionContentLabel"};
    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<Button> _topicAvatarBtn{this, "topicAvatarBtn"};
    Outlet<Label> _sellerName{this, "sellerName"};
    Outlet<MeetingFactsView> _factsView{this, "factsView"};
};

/// The public feed of purchases and evaluations.
class DynamicVC : public PagedListVC<Dynamic> {
public:
    DynamicVC()
        : PagedListVC({.cellNib = "DynamicCell",
                       .estimatedRowHeight = 180,
                       .headerHeight = 5,
                       .isFedByOthers = true,
                       .idOf = [](const Dynamic& entry) {
                           return QString("%1 %2")
                               .arg(entry.createTime().toSecsSinceEpoch())
                               .arg(orEmpty(entry.user()).personId());
                       }}) {
        reloadOnReturn();
    }

private:
    Signal<Refs<Dynamic>> loadPage(int number) override { return Dynamic::dynamicListWithPageNum(number); }
};

MIROVO_REGISTER(DynamicCell);
MIROVO_REGISTER(DynamicVC);

} // namespace

} // namespace mirovo
