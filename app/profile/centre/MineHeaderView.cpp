#include "app/profile/centre/MineHeaderView.h"

#include "app/profile/data/LoginUserChanges.h"
#include "app/profile/tags/TagCloud.h"
#include "app/shell/rows/ItemCell.h"
#include "app/shell/text/DateUtil.h"
#include "app/shell/text/Wording.h"

namespace mirovo {

MIROVO_REGISTER(MineHeaderView);

namespace {

constexpr int Refused = 3;

QString applicationTip(const User& user) {
    if (user.userType().toInt() != 1)
        return "够牛吗?马上升级为Tavren吧!";
    if (user.sellerSuspend().toInt() == Refused)
        return "您的审核不通过,可再次升级Tavren";
    const QString day = DateUtil::stringWithDate(user.sellerApplyTime(), "yyyy年MM月dd日");
    return day.isEmpty() ? "您的申请正在审核中" : QString("您的申请正在审核中(提交时间%1)").arg(day);
}

} // namespace

MineHeaderView::MineHeaderView() {
    const std::pair<const char*, Target> targets[] = {
        {"doLogin", Target::Login},   {"doMineInfo", Target::MineInfo}, {"doOpinions", Target::Opinions},
        {"doTipics", Target::Topics}, {"doCash", Target::Cash},         {"doToBeSeller", Target::Application}};
    for (const auto& [name, target] : targets)
        action(name, [this, target = target] { _tapped.send(target); });
}

void MineHeaderView::awakeFromNib() {
    _tagView->setAttribute(Qt::WA_TransparentForMouseEvents);
    changesOfLoginUser(&User::nickName, &User::aboutMe, &User::idInfo, &User::userType, &User::sellerSuspend,
                       &User::sellerApplyTime, &User::receivedCommentQty, &User::topicQty, &User::incomeQty)
        .subscribe(this, [this] { showUser(); });
    ModelCenter::sharedCenter().followLoginUser(&User::avatar).distinct().subscribe(this, [this](const QString& url) {
        _avatarBtn->setBackgroundImageWithUrl(url, "Icon_Mine");
    });
}

void MineHeaderView::setTags(const Refs<Tag>& tags) {
    TagItem look = plainTag();
    look.textColor = look.borderColor = theme::White;
    look.fontSize = 11;
    _tagView->setHidden(showTags(*_tagView, tags, look).empty());
}

void MineHeaderView::showUser() {
    const bool isLoggedIn = ModelCenter::sharedCenter().loginUser() != nullptr;
    const User& user = orEmpty(ModelCenter::sharedCenter().loginUser());
    _nickNameLabel->setText(user.nickName());
    _nickNameLabel->setVisible(isLoggedIn);
    _noteLabel->setText(isLoggedIn ? user.tagline() : "请点击登录");
    _noteLabel->setHidden(_noteLabel->text().isEmpty());
    _loginBtn->setHidden(isLoggedIn);
    _vipImage->setVisible(user.isApprovedHost());

    _detailView->setVisible(user.isApprovedHost());
    _opinionQtyLabel->setText(numberText(user.receivedCommentQty()));
    _topicQtyLabel->setText(numberText(user.topicQty()));
    _cashLabel->setText(moneyText(user.incomeQty()));
    _tipView->setVisible(isLoggedIn && !user.isApprovedHost());
    _tipLabel->setText(applicationTip(user));
}

} // namespace mirovo
