#include "app/discover/activities/ActivityResultVC.h"

#include "app/shell/text/DateUtil.h"

namespace mirovo {

void ActivityResultVC::viewDidLoad() {
    LoadingTableViewController::viewDidLoad();
    tableView->setSeparatorColor(theme::Clear);
}

ActivityResultVC::LoadingCommand ActivityResultVC::createCommand() {
    return LoadingCommand([this] {
        return showingLoadState(ActivityResult::activityResult(_activityId), [this] { viewWillFirstAppear(); });
    });
}

TableModelPtr ActivityResultVC::configDataSourceWithObject(const Ref<ActivityResult>& result) {
    const QStringList lines{"活动结束时间：" + DateUtil::stringWithDate(result->endTime(), "yyyy年MM月dd日 HH:mm:ss"),
                            QString("共%1人参与").arg(result->involved().toInt64()), "中奖用户"};
    std::vector<TableViewModel::Entry> rows;
    for (const QString& line : lines + result->luckyList())
        rows.insert(rows.end(), {"", NINibCellObject::objectWithNib("ActivityResultCell", line)});
    return makeModel(rows);
}

} // namespace mirovo
