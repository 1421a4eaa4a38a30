#pragma once

#include "app/data/Comment.h"
#include "app/shell/bases/StaticTableViewController.h"
#include "app/shell/routes/Routes.h"
#include "app/topics/detail/TopicHeadView.h"

namespace mirovo {

/// A topic's page, from which a guest buys a place or proposes a time, and its host manages it and its time slots.
/// It loads anew each time that it comes back.
class TopicDetailVC : public StaticTableViewController {
public:
    using Route = route::TopicDetail;

    explicit TopicDetailVC(const Route& route);

private:
    enum Section { Times, Content, Guests, Comments };

    void viewDidLoad() override;
    void viewWillAppear() override {
        if (!waitsForLogin())
            load();
    }
    bool shouldEmptyData() override { return true; }
    double heightForHeaderInSection(int section) override { return section == Guests ? 0 : theme::RowHeight; }
    double heightForFooterInSection(int /*section*/) override { return 8; }
    QWidget* viewForHeaderInSection(int section) override;

    void fillSlots();
    void observeCenter();
    void load();
    void showTopic(const Refs<User>& guests, const Refs<Comment>& comments);
    /// The service may name the host only in the topic's `user`.
    QString hostId() const;
    bool isOwn() const;
    void share();
    void proposeTime();
    void changeSchedule(const Ref<Schedule>& schedule);
    void deleteSchedule(const Ref<Schedule>& schedule);
    void deleteTopic();

    Outlet<View> _orderView{this, "orderView"};
    Outlet<TopicHeadView> _headView{this, "headView"};
    Button* _shareBtn = nullptr;
    Ref<Topic> _topic;
    Disposable _load;
};

} // namespace mirovo
