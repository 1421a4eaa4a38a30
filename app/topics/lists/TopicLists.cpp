#include "app/data/Topic.h"
#include "app/shell/bases/PagedListVC.h"
#include "app/shell/routes/Slots.h"

namespace mirovo {

namespace {

/// The logged-in host's own topics, drafts among them.
class MyTopicListVC : public PagedListVC<Topic> {
public:
    MyTopicListVC()
        : PagedListVC(
              {.cellNib = "TopicCell", .title = "我的话题", .emptyText = "还没有发布话题", .isPersonal = true}) {}

private:
    Signal<Refs<Topic>> loadPage(int number) override { return Topic::topicListWithPageNum(number); }

    void viewDidLoad() override {
        PagedListVC::viewDidLoad();
        navigationBar().addRightButton("发布", {}, [this] { open(*this, route::PublishTopic{}); });
        onRowTap([this](const Ref<Topic>& topic) { open(*this, route::TopicDetail{topic}); });
        reloadOnReturn();
    }
};

/// All the topics that one host has published.
class HostTopicListVC : public PagedListVC<Topic> {
public:
    using Route = route::HostTopics;

    explicit HostTopicListVC(const Route& route)
        : PagedListVC({.cellNib = "HostTopicCell", .title = "全部话题", .hasSeparators = true}), _userId(route.userId) {
        onRowTap([this](const Ref<Topic>& topic) { open(*this, route::TopicDetail{topic}); });
    }

private:
    static constexpr int PageSize = 10;

    Signal<Refs<Topic>> loadPage(int number) override {
        return Topic::myTopicListWithUserId(_userId, number, PageSize);
    }

    QString _userId;
};

MIROVO_REGISTER(MyTopicListVC);
MIROVO_REGISTER(HostTopicListVC);

} // namespace

} // namespace mirovo
