#pragma once

#include "app/data/Activity.h"
#include "app/data/Topic.h"
#include "app/shell/people/IconsView.h"
#include "app/shell/rows/NibCell.h"
#include "app/ui/Screen.h"

namespace mirovo {

/// An activity with the first page of its participants.
struct ActivityObject {
    Ref<Activity> activity;
    Refs<User> userList;
};

/// A topic with the people who have met its host.
struct TopicUserObj {
    Ref<Topic> topic;
    Refs<User> users;
};

/// Counts the people of an `ActivityObject` or a `TopicUserObj`, and shows their avatars.
class ParticipateInCell : public NibCell {
public:
    void shouldUpdateCellWithObject(const NINibCellObject& row) override;
    double heightForObject(const NINibCellObject&, IndexPath, const TableView&) const override { return 85; }

private:
    Outlet<Label> _countLabel{this, "countLabel"};
    Outlet<IconsView> _iconView{this, "iconView"};
};

} // namespace mirovo
