#pragma once

#include "app/data/User.h"
#include "app/ui/views/View.h"

namespace mirovo {

/// As many small avatars in a row as fit its width; hosts wear their badge.
class IconsView : public View {
public:
    using View::View;

    void updateViewWithArray(const Refs<User>& users);
    /// Takes the place in the list of the avatar that is tapped.
    std::function<void(int index)> configBlock;

protected:
    void resizeEvent(QResizeEvent*) override { showWhatFits(); }

private:
    QWidget* makeIcon(const User& user, int index);
    void showWhatFits();

    QList<QWidget*> _icons;
};

} // namespace mirovo
