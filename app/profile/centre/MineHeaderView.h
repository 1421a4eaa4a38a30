#pragma once

#include "app/data/Tag.h"
#include "app/data/User.h"
#include "app/ui/Screen.h"
#include "app/ui/forms/FormView.h"

namespace mirovo {

/// The top of the personal centre. It follows the logged-in user: an approved host gets three counters, anyone else
/// who is logged in the bar about the application to become one.
class MineHeaderView : public FormView {
public:
    enum class Target { Login, MineInfo, Opinions, Topics, Cash, Application };

    MineHeaderView();

    void setTags(const Refs<Tag>& tags);
    /// What the user wants to open.
    Signal<Target> tapped() const { return _tapped; }

private:
    void awakeFromNib() override;
    void showUser();

    Outlet<Button> _avatarBtn{this, "avatarBtn"};
    Outlet<Label> _nickNameLabel{this, "nickNameLabel"};
    Outlet<ImageView> _vipImage{this, "vipImage"};
    Outlet<Label> _noteLabel{this, "noteLabel"};
    Outlet<TagView> _tagView{this, "tagView"};
    Outlet<Button> _loginBtn{this, "loginBtn"};
    Outlet<View> _detailView{this, "detailView"};
    Outlet<Label> _opinionQtyLabel{this, "opinionQtyLabel"};
    Outlet<Label> _topicQtyLabel{this, "topicQtyLabel"};
    Outlet<Label> _cashLabel{this, "cashLabel"};
    Outlet<Button> _tipView{this, "tipView"};
    Outlet<Label> _tipLabel{this, "tipLabel"};
    Subject<Target> _tapped;
};

} // namespace mirovo
