#pragma once

#include "app/profile/user/UserInfoHeadView.h"
#include "app/shell/bases/StaticTableViewController.h"
#include "app/shell/routes/Routes.h"

namespace mirovo {

/// A user's page. That of an approved host lists topics and records, and leads to following them and to proposing a
/// time; anyone else's shows sex, city and tags.
class InfoVC : public StaticTableViewController {
public:
    using Route = route::UserPage;

    explicit InfoVC(const Route& route);

private:
    void viewDidLoad() override;
    bool shouldEmptyData() override { return true; }
    double heightForHeaderInSection(int section) override;
    double heightForFooterInSection(int section) override { return section > 0 ? 8 : 0; }
    QWidget* viewForHeaderInSection(int section) override;
    void scrollViewDidScroll(double offset) override;
    StatusBarStyle preferredStatusBarStyle() const override;

    void followLogin();
    void load();
    /// Sends the host's first topics, or none, whatever becomes of the request.
    Signal<Refs<Topic>> firstTopics() const;
    void setUser(const Ref<User>& user);
    std::vector<TableViewModel::Entry> hostRows();
    void showRows(const Refs<Topic>& topics);
    void updateControls();
    void setBarOpaque(bool opaque);
    void toggleFollow();
    void share();

    Outlet<UserInfoHeadView> _headView{this, "headView"};
    Outlet<View> _orderView{this, "orderView"};
    Outlet<Button> _followBtn{this, "followBtn"};
    Button* _shareBtn = nullptr;
    QString _userId;
    Ref<User> _user;
    Refs<Topic> _topics;
    bool _isBarOpaque = true;
    Disposable _load;
    Disposable _refresh;
};

} // namespace mirovo
