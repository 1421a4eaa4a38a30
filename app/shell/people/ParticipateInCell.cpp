#include "app/shell/people/ParticipateInCell.h"

#include "app/data/ModelCenter.h"
#include "app/shell/text/Wording.h"

namespace mirovo {

MIROVO_REGISTER(ParticipateInCell);

void ParticipateInCell::shouldUpdateCellWithObject(const NINibCellObject& row) {
    if (const auto* joined = std::any_cast<ActivityObject>(&row.userInfo))
        showPeople("已参与 " + numberText(joined->activity->involved()), joined->userList);
    else if (const auto* met = std::any_cast<TopicUserObj>(&row.userInfo))
        showPeople("约见过 " + numberText(met->topic->seenQty()), met->users);
}

void ParticipateInCell::showPeople(const QString& count, const Refs<User>& users) {
    _countLabel->setText(count);
    _iconView->updateViewWithArray(users);
    _iconView->configBlock = [users](int index) { ModelCenter::sharedCenter().headImageCommand.execute(users[index]); };
}

} // namespace mirovo
