#include "app/discover/activities/ActivityHeadView.h"

#include "app/data/ModelCenter.h"
#include "app/ui/pictures/Blur.h"

namespace mirovo {

MIROVO_REGISTER(ActivityHeadView);

ActivityHeadView::ActivityHeadView() {
    action("touchAvatar:", [this] { ModelCenter::sharedCenter().headImageCommand.execute(_organiserId); });
}

void ActivityHeadView::setActivity(const Activity& activity) {
    static const QStringList phases{"等待开始", "进行中", "已结束"};
    _organiserId = activity.userId();
    _titleLabel->setText(activity.title());
    _nameLabel->setText(activity.username());
    _identityLabel->setText(activity.aboutMe());
    _stateLabel->setText(phases.value(int(activity.activityType())));
    _backdrop->setImage(imgWithBlur(imageNamed("test_2")));
    _iconImageView->setImageWithUrl(activity.photoUrl(), "Icon_Crowdfunding", [this](const QImage& picture) {
        if (!picture.isNull())
            _backdrop->setImage(imgWithBlur(resizeWithinWidth(picture, 80)));
    });
}

} // namespace mirovo
