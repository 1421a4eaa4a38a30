#include "app/base/Combine.h"
#include "app/discover/activities/ActivityHeadView.h"
#include "app/discover/activities/ActivityResultVC.h"
#include "app/shell/people/ParticipateInCell.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/social/SocialService.h"
#include "app/shell/text/DateUtil.h"
#include "app/shell/topics/TopicDetailContentView.h"

namespace mirovo {

namespace {

std::vector<std::pair<QString, QString>> factsOf(const Activity& activity) {
    const auto timeText = [](const QDateTime& time) { return DateUtil::stringWithDate(time, "yyyy.MM.dd HH:mm"); };
    return {
        {"活动时间：", timeText(activity.startTime()) + " - " + timeText(activity.endTime())},
        {"开奖时间：", DateUtil::stringWithDate(activity.lotteryTime(), "yyyy.MM.dd")},
        {"活动奖励：", activity.reward() + QString("，抽出%1位幸运用户").arg(activity.lucky().toInt64())},
        {"最低参与人数：", QString("%1人").arg(activity.min().toInt64())},
        {"最高参与人数：", QString("%1人").arg(activity.max().toInt64())},
    };
}

/// A paid lottery: its terms and participants, and the way to join it or, once it has ended, to its result.
class ActivityVC : public StaticTableViewController {
public:
    using Route = route::ActivityDetail;

    explicit ActivityVC(const Route& route) : _activityId(route.activityId) {}

private:
    bool shouldEmptyData() override { return true; }
    double heightForHeaderInSection(int section) override { return section == 0 ? 0 : 15; }
    StatusBarStyle preferredStatusBarStyle() const override { return StatusBarStyle::Default; }

    void viewDidLoad() override {
        StaticTableViewController::viewDidLoad();
        tableView->setSeparatorColor(theme::Clear);
        navigationBar().addRightButton({}, "icn_share", [this] { doShare(); });

        ModelCenter& center = ModelCenter::sharedCenter();
        fillWhileShown(*this, center.activityJoinCommand, [this] { join(); });
        fillWhileShown(*this, center.activityLotteryCommand,
                       [this] { push(loadFromNibFile<ActivityResultVC>(_activityId)); });
        loginChanges().subscribe(bag(), [this] { loadData(); });
        center.activityPaySuccessSignal.subscribe(bag(), [this] {
            if (!_isPaying)
                return;
            _activity->activityJoinType = 1;
            _activity->involved = _activity->involved().toInt64() + 1;
        });
        loadData();
    }

    void viewDidAppear() override {
        // Without WeChat's word that it was paid, the user may have joined all the same.
        if (std::exchange(_isPaying, false) && _activity->activityJoinType() != 1)
            loadData();
    }

    void loadData() {
        const auto loading =
            combineLatest(Activity::activityInfoWithId(_activityId), Activity::activityListWithId(_activityId, 1));
        _load = whileLoading(showingLoadState(loading, [this] { loadData(); }))
                    .listen(
                        [this](const Ref<Activity>& activity, const Refs<User>& participants) {
                            showActivity({activity, participants});
                        },
                        unlessLoginIsWanted(Alert::reporter({}, "确定")));
    }

    void showActivity(const ActivityObject& loaded) {
        _activity = loaded.activity;
        _headView->setActivity(*_activity);
        _topicContentView->setContentText(_activity->content());
        tableView->setTableHeaderView(_headView);
        tableView->setTableFooterView(_topicContentView);

        const Row participants = actions().attachToObject(NINibCellObject::objectWithNib("ParticipateInCell", loaded),
                                                          [this] { open(*this, route::Participants{_activity}); });
        std::vector<TableViewModel::Entry> rows{"", NINibCellObject::objectWithNib("ActivityTypeCell", _activity), "",
                                                participants, ""};
        for (const auto& fact : factsOf(*_activity))
            rows.emplace_back(NINibCellObject::objectWithNib("TitleSubTitleCell", fact));
        rows.insert(rows.end(), {"", NINibCellObject::objectWithNib("ActivitySectionCell")});
        setDataSource(makeModel(rows));
        tableView->reloadData();

        // It may begin or end while the page shows.
        _phaseWatch = MainQueue::every(10s, [this, loaded, shown = _activity->activityType()] {
            if (_activity->activityType() != shown)
                showActivity(loaded);
        });
    }

    void join() {
        if (!requireLogin(*this))
            return;
        _isPaying = true;
        open(*this, route::Payment{.activity = _activity});
    }

    void doShare() {
        if (_activity)
            SocialService::shareWithlink(_activity->link(), "【Mirovo】" + _activity->title(), _activity);
    }

    Outlet<ActivityHeadView> _headView{this, "headView"};
    Outlet<TopicDetailContentView> _topicContentView{this, "topicContentView"};
    QString _activityId;
    Ref<Activity> _activity;
    /// Whether the payment screen above this one is for this activity.
    bool _isPaying = false;
    Disposable _load;
    Disposable _phaseWatch;
};

MIROVO_REGISTER(ActivityVC);

} // namespace

} // namespace mirovo
