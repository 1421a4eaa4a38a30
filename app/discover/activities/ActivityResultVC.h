#pragma once

#include "app/data/ActivityResult.h"
#include "app/shell/bases/LoadingTableViewController.h"

namespace mirovo {

/// When an activity ended, how many took part, and who won.
class ActivityResultVC : public LoadingTableViewController<Ref<ActivityResult>> {
public:
    explicit ActivityResultVC(QString activityId) : _activityId(std::move(activityId)) { setTitle("活动结果"); }

private:
    void viewDidLoad() override;
    LoadingCommand createCommand() override;
    TableModelPtr configDataSourceWithObject(const Ref<ActivityResult>& result) override;
    double heightForHeaderInSection(int section) override { return section == 0 ? 15 : section == 2 ? 30 : 0; }

    QString _activityId;
};

} // namespace mirovo
