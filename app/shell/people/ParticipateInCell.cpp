#include "app/shell/people/ParticipateInCell.h"

#include "app/data/ModelCenter.h"
#include "app/shell/text/Wording.h"

namespace mirovo {

MIROVO_REGISTER(ParticipateInCell);

void ParticipateInCell::shouldUpdateCellWithObject(const NINibCellObject& row) {
    const auto& openPage = ModelCenter::sharedCenter().headImageCommand;
    if (const auto* joined = std::any_cast<ActivityObject>(&row.userInfo)) {
        showPeople("已参与 " + numberText(joined->activity->involved()), joined->userList);
        _iconView->configBlock = [&openPage, users = joined->userList](int index) {
            openPage.execute(users[index]->accountId());
        };
    } else if (const auto* met = std::any_cast<TopicUserObj>(&row.userInfo)) {
        showPeople("约见过 " + numberText(met->topic->seenQty()), met->users);
        _iconView->configBlock = [&openPage, users = met->users](int index) { openPage.execute(users[index]); };
    }
}

void ParticipateInCell::showPeople(const QString& count, const Refs<User>& users) {
    _countLabel->setText(count);
    _iconView->updateViewWithArray(users);
}

} // namespace mirovo
