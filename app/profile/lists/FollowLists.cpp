#include "app/shell/bases/PagedListVC.h"
#include "app/shell/people/PersonRowCell.h"
#include "app/shell/routes/Slots.h"

namespace mirovo {

namespace {

/// A followed host, with the button that unfollows them.
class HeadTitleDetailButtonCell : public PersonRowCell {
    void awakeFromNib() override {
        PersonRowCell::awakeFromNib();
        _actionBtn->setTitle("取消关注");
        _actionBtn->show();
        _actionBtn->tapped().subscribe(this,
                                       [this] { ModelCenter::sharedCenter().cancelFollowCommand.execute(item()); });
    }

    void showItem(const User& user) override { showPerson(user, user.name(), user.idInfo()); }
};

/// The hosts whom the user follows.
class FollowListVC : public PagedListVC<User> {
public:
    FollowListVC()
        : PagedListVC({.cellNib = "HeadTitleDetailButtonCell",
                       .title = "关注Tavren",
                       .hasSeparators = true,
                       .isPersonal = true,
                       .idOf = &User::personId}) {
        onRowTap([this](const Ref<User>& user) { open(*this, route::UserPage{user->personId()}); });
        fillWhileShown(*this, ModelCenter::sharedCenter().cancelFollowCommand, [this](const Ref<User>& user) {
            tableView->expectRemoval();
            // The service is to hear of it also when the user leaves at once.
            User::followUserWithId(user->personId(), false)
                .onError(&refreshAfterFailedChange)
                .start([] { ModelCenter::sharedCenter().refreshList.execute(); }, Alert::reporter("取消关注失败"));
        });
        reloadOnReturn();
    }

private:
    Signal<Refs<User>> loadPage(int number) override { return User::followedListWithPageNum(number); }
};

/// The people who follow the user.
class FanListVC : public PagedListVC<User> {
public:
    FanListVC()
        : PagedListVC(
              {.cellNib = "HeadTitleDetailCell", .title = "我的粉丝", .hasSeparators = true, .isPersonal = true}) {
        onRowTap([this](const Ref<User>& user) { open(*this, route::UserPage{user->personId()}); });
    }

private:
    Signal<Refs<User>> loadPage(int number) override { return User::fansListWithPageNum(number); }
};

MIROVO_REGISTER(HeadTitleDetailButtonCell);
MIROVO_REGISTER(FollowListVC);
MIROVO_REGISTER(FanListVC);

} // namespace

} // namespace mirovo
