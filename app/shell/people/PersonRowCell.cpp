#include "app/shell/people/PersonRowCell.h"

namespace mirovo {

namespace {

/// The row of the fans, and of the people who have met a topic's host.
class HeadTitleDetailCell : public PersonRowCell {
    void showItem(const User& user) override { showPerson(user, user.nickName(), user.tagline()); }
};

/// The row of an activity's participants.
class FansCell : public PersonRowCell {
    void showItem(const User& user) override { showPerson(user, user.nickName(), user.tagline(), "Icon_Topic"); }
};

MIROVO_REGISTER(HeadTitleDetailCell);
MIROVO_REGISTER(FansCell);

} // namespace

void PersonRowCell::awakeFromNib() {
    _headBtn->setAttribute(Qt::WA_TransparentForMouseEvents);
}

void PersonRowCell::showPerson(const User& user, const QString& name, const QString& detail,
                               const QString& placeholder) {
    _headBtn->setBackgroundImageWithUrl(user.avatar(), placeholder);
    _nameLabel->setText(name);
    _detailLabel->setText(detail);
    _vipImage->setVisible(user.isApprovedHost());
}

} // namespace mirovo
