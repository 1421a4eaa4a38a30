#include "app/topics/booking/MeetingTermsView.h"

#include "app/shell/pickers/Pickers.h"
#include "app/shell/text/DateUtil.h"

namespace mirovo {

MIROVO_REGISTER(MeetingTermsView);

MeetingTermsView::MeetingTermsView() {
    action("chooseDate:", &MeetingTermsView::chooseDate);
    action("chooseTime:", &MeetingTermsView::chooseTime);
    action("chooseDuration:", &MeetingTermsView::chooseDuration);
}

void MeetingTermsView::setTerms(const QDateTime& start, int minutes, const Number& price) {
    _day = start.date();
    _time = start.time();
    _minutes = minutes;
    _priceField->setText(price.toString());
    showChoices();
    _initial = answers();
}

QStringList MeetingTermsView::answers() const {
    return {_dateRow->value(), _timeRow->value(), _durationRow->value(), _priceField->text()};
}

QString MeetingTermsView::whatIsMissing() const {
    if (!_day.isValid())
        return "请选择日期";
    if (!_time.isValid())
        return "请选择开始时间";
    if (_minutes == 0)
        return "请选择时长";
    return price().toDouble() > 0 ? QString() : "请输入价格";
}

void MeetingTermsView::chooseDate() {
    pickDate(*window(), DatePicker::Mode::Date, _day.endOfDay(), _earliest)
        .subscribe(this, [this](const QDateTime& date) {
            _day = date.date();
            showChoices();
        });
}

void MeetingTermsView::chooseTime() {
    const QDateTime current = _time.isValid() ? QDateTime(MainQueue::now().date(), _time) : QDateTime();
    pickDate(*window(), DatePicker::Mode::Time, current).subscribe(this, [this](const QDateTime& date) {
        _time = QTime(date.time().hour(), date.time().minute());
        showChoices();
    });
}

void MeetingTermsView::chooseDuration() {
    static const QList<int> durations{10, 20, 30, 45, 60, 120, 180};
    QStringList titles;
    for (const int minutes : durations)
        titles << DateUtil::stringWithMinutes(minutes);
    pickRow(*window(), titles, int(durations.indexOf(_minutes))).subscribe(this, [this](int row) {
        _minutes = durations[row];
        showChoices();
    });
}

void MeetingTermsView::showChoices() {
    _dateRow->setValue(_day.toString("yyyy-MM-dd"));
    _timeRow->setValue(_time.toString("HH:mm"));
    _durationRow->setValue(_minutes == 0 ? QString() : DateUtil::stringWithMinutes(_minutes));
}

} // namespace mirovo
