#pragma once

#include "app/ui/Screen.h"
#include "app/ui/forms/FormView.h"

namespace mirovo {

/// The text of a topic or an activity. A long one is cut at about 400 points until the user expands it. The view asks
/// its layout or table for the height that it needs.
class TopicDetailContentView : public FormView {
public:
    TopicDetailContentView();

    void setContentText(const QString& text);

protected:
    void resizeEvent(QResizeEvent*) override { fold(); }

private:
    void fold();

    Outlet<Label> _contentLabel{this, "contentLabel"};
    Outlet<Button> _expandBtn{this, "expandBtn"};
};

} // namespace mirovo
