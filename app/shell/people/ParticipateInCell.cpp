#include "app/shell/people/ParticipateInCell.h"

#include "app/data/ModelCenter.h"
#include "app/shell/text/Wording.h"

namespace mirovo {

MIROVO_REGISTER(ParticipateInCell);

void ParticipateInCell::shouldUpdateCellWithObject(const NINibCellObject& row) {
    const auto& openPage = ModelCenter::sharedCenter().headImageCommand;
    if (const auto* joined = std::any_cast<ActivityObject>(&row.userInfo)) {
        // The user may join while the row shows.
        joined->activity->involved.signal().subscribe(
            reuseBag(), [this](const Number& count) { _countLabel->setText("已参与 " + numberText(count)); });
        _iconView->updateViewWithArray(joined->userList);
        _iconView->configBlock = [&openPage, users = joined->userList](int index) {
            openPage.execute(users[index]->accountId());
        };
    } else if (const auto* met = std::any_cast<TopicUserObj>(&row.userInfo)) {
        _countLabel->setText("约见过 " + numberText(met->topic->seenQty()));
        _iconView->updateViewWithArray(met->users);
        _iconView->configBlock = [&openPage, users = met->users](int index) { openPage.execute(users[index]); };
    }
}

} // namespace mirovo
