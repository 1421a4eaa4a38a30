#pragma once

#include "app/data/Activity.h"
#include "app/ui/Screen.h"
#include "app/ui/forms/FormView.h"

namespace mirovo {

/// An activity's title, organiser and phase, over a blurred copy of its picture.
class ActivityHeadView : public FormView {
public:
    ActivityHeadView();

    void setActivity(const Activity& activity);

private:
    Outlet<ImageView> _backdrop{this, "BGImageView"};
    Outlet<ImageView> _iconImageView{this, "iconImageView"};
    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<Label> _nameLabel{this, "nameLabel"};
    Outlet<Label> _identityLabel{this, "identityLabel"};
    Outlet<Label> _stateLabel{this, "stateLabel"};
    QString _organiserId;
};

} // namespace mirovo
