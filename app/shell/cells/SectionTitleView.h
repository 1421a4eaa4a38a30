#pragma once

#include "app/ui/Screen.h"
#include "app/ui/forms/FormView.h"

namespace mirovo {

/// The white header of a section: a title behind an accent mark, and perhaps a button that leads to more.
class SectionTitleView : public FormView {
public:
    /// For `viewForHeaderInSection`; the table owns it.
    static SectionTitleView* make(const QString& title);

    void setMoreButton(const QString& title, std::function<void()> action);

private:
    Outlet<Label> _titleLabel{this, "titleLabel"};
    Outlet<Button> _moreBtn{this, "moreBtn"};
};

} // namespace mirovo
