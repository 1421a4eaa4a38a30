#include "app/data/User.h"
#include "app/profile/tags/TagCloud.h"
#include "app/shell/rows/ItemCell.h"
#include "app/shell/text/Wording.h"

namespace mirovo {

namespace {

/// Sex and city.
class UserInfoSimpleCell : public ItemCell<User> {
    void showItem(const User& user) override {
        _genderLabel->setText(sexText(user.sex()));
        _adressLabel->setText(user.city());
    }

    Outlet<Label> _genderLabel{this, "genderLabel"};
    Outlet<Label> _adressLabel{this, "adressLabel"};
};

/// The user's tags; those of a host lie on the page's grey.
class TagCell : public ItemCell<User> {
    void showItem(const User& user) override {
        setBackgroundColor(user.hasHostPage() ? theme::Background : theme::White);
        showTags(*_tagView, user.tags());
    }

    Outlet<TagView> _tagView{this, "tagView"};
};

MIROVO_REGISTER(UserInfoSimpleCell);
MIROVO_REGISTER(TagCell);

} // namespace

} // namespace mirovo
