#pragma once

#include "app/data/User.h"
#include "app/ui/Screen.h"
#include "app/ui/forms/FormView.h"

namespace mirovo {

/// The top of a user's page: avatar, name and two counts, which differ between an approved host and anyone else.
class UserInfoHeadView : public FormView {
public:
    enum class Count { Seen = 0, Fans = 1, Shares = 2, Comments = 3 };

    UserInfoHeadView();

    void setUser(const User& user);
    /// Each count that is tapped. An applicant's are reported as a host's, before they show as such.
    Signal<Count> countTapped() const { return _countTapped; }

    /// The blurred avatar, which the page lays behind this view.
    Outlet<ImageView> bgImageView{this, "bgImageView"};

private:
    Outlet<ImageView> _iconImageView{this, "iconImageView"};
    Outlet<ImageView> _vipImageView{this, "vipImageView"};
    Outlet<ImageView> _sexImageView{this, "sexImageView"};
    Outlet<Label> _nameLabel{this, "nameLabel"};
    Outlet<Label> _signTitleLabel{this, "signTitleLabel"};
    Outlet<Label> _leftTitleLabel{this, "leftTitleLabel"};
    Outlet<Label> _leftNumberLabel{this, "leftNumberLabel"};
    Outlet<Label> _rightTitleLabel{this, "rightTitleLabel"};
    Outlet<Label> _rightNumberLabel{this, "rightNumberLabel"};
    bool _isHostOrApplicant = false;
    Subject<Count> _countTapped;
};

} // namespace mirovo
