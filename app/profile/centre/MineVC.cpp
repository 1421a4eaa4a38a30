#include "app/profile/centre/MineHeaderView.h"
#include "app/profile/data/LoginUserChanges.h"
#include "app/profile/tags/TagCloud.h"
#include "app/shell/bases/StaticTableViewController.h"
#include "app/shell/platform/WebViewController.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/rows/NibCell.h"
#include "app/shell/text/Wording.h"
#include "app/ui/screens/Window.h"

namespace mirovo {

namespace {

struct MenuItem {
    QString title;
    QString icon;
    /// The logged-in user's count that the row shows, if any.
    Property<Number> User::*count = nullptr;
    int unread = 0;
};

class MineCell : public NibCell {
    void shouldUpdateCellWithObject(const NINibCellObject& row) override {
        const auto& item = row.info<MenuItem>();
        _iconImage->setImageNamed(item.icon);
        _contentLabel->setText(item.title);
        _tipView->setValue(QString::number(item.unread));
        _tipView->setVisible(item.unread > 0);
        _countLabel->setVisible(item.count != nullptr);
        if (item.count)
            ModelCenter::sharedCenter().followLoginUser(item.count).subscribe(reuseBag(), [this](const Number& count) {
                _countLabel->setText(count.toInt() > 0 ? count.toString() : "0");
            });
    }

    Outlet<ImageView> _iconImage{this, "iconImage"};
    Outlet<Label> _contentLabel{this, "contentLabel"};
    Outlet<Label> _countLabel{this, "countLabel"};
    Outlet<Badge> _tipView{this, "tipView"};
};

/// The third tab: who is logged in, and the menu of all that is theirs. The profile is fetched anew each time that it
/// shows.
class MineVC : public StaticTableViewController {
public:
    MineVC() {
        afterTap<int>(_center.unreadMessagesSignal).subscribe(bag(), [this](int count) { _unReadCount = count; });
    }

private:
    using Target = MineHeaderView::Target;

    bool isHost() const { return _center.loginUser() && _center.loginUser()->isApprovedHost(); }
    double heightForHeaderInSection(int /*section*/) override { return !_center.loginUser() || isHost() ? 15 : 0; }

    void viewDidLoad() override {
        StaticTableViewController::viewDidLoad();
        tableView->setTableHeaderView(_headerView);
        _headerView->tapped().subscribe(bag(), [this](Target target) { openFromHeader(target); });
        // Unasked, and so without a word when it fails.
        fillWhileShown(*this, _center.refreshList, [this] { getInfoData({}); });
        fillWhileShown(*this, _center.refreshTags, [this] { getTagData(); });
        _center.followLoginUser(&User::userId).distinct().subscribe(bag(), [this] {
            _headerView->setTags({});
            getTagData();
        });
        merge(_unReadCount.signal().distinct().toUnit(), changesOfLoginUser(&User::userType, &User::sellerSuspend))
            .subscribe(bag(), [this] { showMenu(); });
    }

    void viewDidAppear() override {
        if (std::exchange(_updateIsUserInfo, false))
            getTagData();
        getInfoData([this](const Error& error) { showTipView(error); });
    }

    void getInfoData(const Handler<Error>& onError) {
        const Ref<User> user = _center.loginUser();
        if (!user)
            return;
        for (const Signal<Ref<User>>& call : {user->myInfo(), user->userInfo()})
            _center.whileLoginLasts(call).subscribe(bag(), {}, onError);
    }

    void getTagData() {
        _tagLoad = tagsOfLoginUser().listen([this](const Refs<Tag>& tags) { _headerView->setTags(tags); });
    }

    void showTipView(const Error& error) {
        if (_alert.isDisposed())
            _alert = Alert::ask({"获取信息出错", error.displayText(), "确认"}).listen();
    }

    Row menuRow(const MenuItem& item, std::function<void()> action) {
        return actions().attachToObject(NINibCellObject::objectWithNib("MineCell", item), [this, action] {
            if (requireLogin(*this))
                action();
        });
    }

    Row menuRow(const MenuItem& item, const char* screenName) {
        return menuRow(item, [this, screenName] { pushHidingTabBar(loadScreen(screenName)); });
    }

    void showMenu() {
        std::vector<TableViewModel::Entry> rows{
            "",
            menuRow({.title = "我的消息", .icon = "item_mail", .unread = _unReadCount()}, [this] { openMessages(); })};
        if (isHost())
            rows.emplace_back(menuRow({"我的粉丝", "item_funs", &User::fansQty}, "FanListVC"));
        const auto addSection = [&rows](std::initializer_list<Row> section) {
            rows.emplace_back("");
            rows.insert(rows.end(), section.begin(), section.end());
        };
        addSection({menuRow({"关注Tavren", "item_famous", &User::focusQty}, "FollowListVC")});
        addSection({menuRow({"我的订单", "item_order", &User::seenQty}, route::Orders::ScreenName),
                    menuRow({"我的评价", "item_comment", &User::commentQty}, "MyOpinionListVC")});
        addSection({menuRow({"常见问题", "item_doubt"}, [this] {
            pushHidingTabBar(WebViewController::servicePage("weixin/site/question?type=app", "常见问题"));
        })});
        addSection({menuRow({"设置", "item_settings"}, route::Settings::ScreenName)});
        setDataSource(makeModel(rows));
    }

    void openMessages() {
        open(*this, route::Messages{});
        _center.unreadMessagesSignal.send(0);
    }

    void openFromHeader(Target target) {
        if (!requireLogin(*this))
            return;
        switch (target) {
        case Target::Login:
            return;
        case Target::MineInfo:
            _updateIsUserInfo = true;
            return pushHidingTabBar(loadScreen("MineInfoVC"));
        case Target::Opinions:
            return push(loadScreen("OpinionListVC"));
        case Target::Topics:
            return open(*this, route::MyTopics{});
        case Target::Cash:
            return open(*this, route::Income{});
        case Target::Application:
            return pushHidingTabBar(loadScreen("SellerVC"));
        }
    }

    Outlet<MineHeaderView> _headerView{this, "headerView"};
    ModelCenter& _center = ModelCenter::sharedCenter();
    Property<int> _unReadCount;
    /// The user may have changed their tags.
    bool _updateIsUserInfo = false;
    Disposable _tagLoad;
    /// While an alert of this screen waits for its answer.
    Disposable _alert;
};

MIROVO_REGISTER(MineCell);
MIROVO_REGISTER(MineVC);

} // namespace

} // namespace mirovo
