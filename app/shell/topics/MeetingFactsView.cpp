#include "app/shell/topics/MeetingFactsView.h"

#include "app/shell/text/DateUtil.h"
#include "app/shell/text/Wording.h"

namespace mirovo {

MIROVO_REGISTER(MeetingFactsView);

void MeetingFactsView::setFacts(const QDateTime& start, const Number& minutes, const Number& places,
                                const QString& dateFormat) {
    _startTimeLabel->setText("开始时间: " + DateUtil::stringWithDate(start, dateFormat));
    _liveTimeLabel->setText("视频时间约" + DateUtil::stringWithMinutes(minutes.toInt64()));
    _inviteCountLabel->setText(QString("邀请%1人").arg(numberText(places)));
}

} // namespace mirovo
