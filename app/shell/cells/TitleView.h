#pragma once

#include "app/ui/controls/Label.h"
#include "app/ui/forms/FormView.h"

namespace mirovo {

/// The header of a form's section.
class TitleView : public FormView {
public:
    static std::unique_ptr<TitleView> titleView() { return loadFromNibFile<TitleView>(); }

    Outlet<Label> titleLabel{this, "titleLabel"};
};

} // namespace mirovo
