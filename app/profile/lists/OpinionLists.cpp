#include "app/data/Opinion.h"
#include "app/data/Schedule.h"
#include "app/data/Topic.h"
#include "app/shell/bases/PagedListVC.h"
#include "app/shell/rows/ItemCell.h"
#include "app/shell/text/DateUtil.h"
#include "app/shell/topics/MeetingFactsView.h"
#include "app/ui/controls/StarRatingView.h"

namespace mirovo {

namespace {

/// An evaluation that the user received, with its author and the meeting.
class OpinionCell : public ItemCell<Opinion> {
public:
    OpinionCell() {
        action("touchAvatarBtn:",
               [this] { ModelCenter::sharedCenter().headImageCommand.execute(orEmpty(item()->user()).accountId()); });
    }

private:
    void showItem(const Opinion& opinion) override {
        const User& author = orEmpty(opinion.user());
        const Topic& topic = orEmpty(opinion.topic());
        const Schedule& slot = orEmpty(topic.schedule());
        _avatarBtn->setBackgroundImageWithUrl(author.avatar(), "item_avatar_default");
        _vipImage->setVisible(author.isApprovedHost());
        _nameLabel->setText(author.nickName());
        _opinionTime->setText(DateUtil::descriptionFromDate(opinion.createTime()));
        _starRatingView->setRating(opinion.star().toDouble());
        _opinionContentLabel->setText(opinion.content());
        _titleLabel->setText(topic.title());
        _factsView->setFacts(slot.shareTime(), slot.duration(), slot.qty(), "yyyy-MM-dd HH:mm");
    }

    Outlet<Button> _avatarBtn{this, "avatarBtn"};
    Outlet<ImageView> _vipImage{this, "vipImage"};
    Outlet<Label> _nameLabel{this, "nameLabel"};
    Outlet<Label> _opinionTime{this, "opinionTime"};
    Outlet<StarRatingView> _starRatingView{this, "starRatingView"};
    Outlet<Label> _opinionContentLabel{this, "opinionContentLabel"};
    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<MeetingFactsView> _factsView{this, "factsView"};
};

/// An evaluation that the user wrote, with the topic and its host.
class EvaluationCell : public ItemCell<Opinion> {
public:
    EvaluationCell() {
        action("touchHead:", [this] { ModelCenter::sharedCenter().headImageCommand.execute(host().personId()); });
    }

private:
    const User& host() const { return orEmpty(orEmpty(item()->topic()).user()); }

    void showItem(const Opinion& opinion) override {
        _headBtn->setBackgroundImageWithUrl(host().avatar(), "Icon_Review");
        _titleLabel->setText(orEmpty(opinion.topic()).title());
        _nickNameLabel->setText(host().name());
        _ratingView->setRating(opinion.star().toDouble());
        _optinionLabel->setText(opinion.content());
    }

    Outlet<Button> _headBtn{this, "headBtn"};
    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<Label> _nickNameLabel{this, "nickNameLabel"};
    Outlet<StarRatingView> _ratingView{this, "ratingView"};
    Outlet<Label> _optinionLabel{this, "optinionLabel"};
};

class OpinionListVC : public PagedListVC<Opinion> {
public:
    OpinionListVC()
        : PagedListVC({.cellNib = "OpinionCell", .title = "收到评价", .estimatedRowHeight = 200, .isPersonal = true}) {}

private:
    Signal<Refs<Opinion>> loadPage(int number) override { return Opinion::getOpinionsWithPageNum(number); }
};

class MyOpinionListVC : public PagedListVC<Opinion> {
public:
    MyOpinionListVC() : PagedListVC({.cellNib = "EvaluationCell", .title = "我的评价", .isPersonal = true}) {}

private:
    Signal<Refs<Opinion>> loadPage(int number) override { return Opinion::myOpinionsWithPageNum(number); }
};

MIROVO_REGISTER(OpinionCell);
MIROVO_REGISTER(EvaluationCell);
MIROVO_REGISTER(OpinionListVC);
MIROVO_REGISTER(MyOpinionListVC);

} // namespace

} // namespace mirovo
