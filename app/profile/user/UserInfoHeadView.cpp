#include "app/profile/user/UserInfoHeadView.h"

#include "app/shell/text/Wording.h"
#include "app/ui/pictures/Blur.h"

namespace mirovo {

MIROVO_REGISTER(UserInfoHeadView);

UserInfoHeadView::UserInfoHeadView() {
    action("touchLeftBtn:", [this] { _countTapped.send(_isHostOrApplicant ? Count::Shares : Count::Seen); });
    action("touchRightBtn:", [this] { _countTapped.send(_isHostOrApplicant ? Count::Fans : Count::Comments); });
}

void UserInfoHeadView::setUser(const User& user) {
    _isHostOrApplicant = user.userType().toInt() == 1;
    const bool isHost = user.isApprovedHost();
    _nameLabel->setText(isHost ? user.name() : user.nickName());
    _vipImageView->setVisible(isHost);
    _sexImageView->setImageNamed(user.sex().toBool() ? "icn_male" : "icn_female");
    _signTitleLabel->setText(user.tagline());
    _leftTitleLabel->setText(isHost ? "分享" : "见过");
    _leftNumberLabel->setText(numberText(isHost ? user.shareQty() : user.seenQty()));
    _rightTitleLabel->setText(isHost ? "粉丝" : "评价");
    _rightNumberLabel->setText(numberText(isHost ? user.fansQty() : user.commentQty()));

    // Made small first, so that the blur is the same for a photo of any size; darkened, so that the white texts stand
    // out from any avatar.
    const auto showBlurred = [this] {
        bgImageView->setImage(
            imgBluredWithRadius(resizeWithinWidth(_iconImageView->image(), 80), 10, QColor(0, 20, 45, 140), 1));
    };
    _iconImageView->setImageWithUrl(user.avatar(), "item_topic_default", showBlurred);
    showBlurred();
}

} // namespace mirovo
