#pragma once

#include "app/base/Number.h"
#include "app/ui/Screen.h"
#include "app/ui/forms/FormView.h"

namespace mirovo {

/// When a meeting starts, how long it takes and how many places it has.
class MeetingFactsView : public FormView {
public:
    void setFacts(const QDateTime& start, const Number& minutes, const Number& places,
                  const QString& dateFormat = "MM-dd HH:mm");

private:
    Outlet<Label> _startTimeLabel{this, "startTimeLabel"};
    Outlet<Label> _liveTimeLabel{this, "liveTimeLabel"};
    Outlet<Label> _inviteCountLabel{this, "inviteCountLabel"};
};

} // namespace mirovo
