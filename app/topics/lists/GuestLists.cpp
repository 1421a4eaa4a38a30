#include "app/data/Activity.h"
#include "app/data/Comment.h"
#include "app/data/Topic.h"
#include "app/shell/bases/PagedListVC.h"
#include "app/shell/routes/Slots.h"

namespace mirovo {

namespace {

/// People whose rows open their pages.
class PeopleListVC : public PagedListVC<User> {
protected:
    explicit PeopleListVC(const QString& cellNib)
        : PagedListVC({.cellNib = cellNib, .title = "约见过的人", .hasSeparators = true}) {
        onRowTap([this](const Ref<User>& user) { open(*this, route::UserPage{user->personId()}); });
    }
};

/// The people who have met the host on a topic.
class SeenListVC : public PeopleListVC {
public:
    using Route = route::TopicGuests;

    explicit SeenListVC(const Route& route) : PeopleListVC("HeadTitleDetailCell"), _topicId(route.topicId) {}

private:
    Signal<Refs<User>> loadPage(int number) override { return Topic::topicSeenListWithId(_topicId, number); }

    QString _topicId;
};

/// The people who have joined an activity.
class DidSeeVC : public PeopleListVC {
public:
    using Route = route::Participants;

    explicit DidSeeVC(const Route& route) : PeopleListVC("FansCell"), _activity(route.activity) {}

private:
    Signal<Refs<User>> loadPage(int number) override {
        return Activity::activityListWithId(_activity->activityId(), number);
    }

    Ref<Activity> _activity;
};

/// What the guests of a topic have said about it.
class CommentListVC : public PagedListVC<Comment> {
public:
    using Route = route::TopicComments;

    explicit CommentListVC(const Route& route)
        : PagedListVC(
              {.cellNib = "CommentCell", .title = "话题评价", .emptyText = "还没有评价", .hasSeparators = true}),
          _topicId(route.topicId) {}

private:
    Signal<Refs<Comment>> loadPage(int number) override { return Topic::topicCommentListWithId(_topicId, number); }

    QString _topicId;
};

MIROVO_REGISTER(SeenListVC);
MIROVO_REGISTER(DidSeeVC);
MIROVO_REGISTER(CommentListVC);

} // namespace

} // namespace mirovo
