#include "app/topics/booking/TopicShareTimeTableVC.h"

#include "app/data/ModelCenter.h"
#include "app/shell/pickers/Pickers.h"
#include "app/shell/routes/Slots.h"

namespace mirovo {

MIROVO_REGISTER(TopicShareTimeTableVC);

TopicShareTimeTableVC::TopicShareTimeTableVC(QString topicId, Ref<Schedule> schedule)
    : _topicId(std::move(topicId)), _schedule(std::move(schedule)) {
    action("choosePlaces:", &TopicShareTimeTableVC::choosePlaces);
    action("touchSave:", &TopicShareTimeTableVC::save);
}

void TopicShareTimeTableVC::viewDidLoad() {
    leaveWithUser(*this);
    if (!_schedule)
        return;
    setTitle("编辑时间");
    _termsView->setTerms(_schedule->shareTime(), _schedule->duration().toInt(), _schedule->price());
    _placesRow->setValue(_schedule->qty().toString());
}

bool TopicShareTimeTableVC::hasUnsavedChanges() const {
    return _termsView->isChanged() || _placesRow->value() != (_schedule ? _schedule->qty().toString() : QString());
}

void TopicShareTimeTableVC::choosePlaces() {
    const QStringList places{"1", "2", "3", "4", "5"};
    pickRow(keyWindow(), places, int(places.indexOf(_placesRow->value()))).subscribe(bag(), [this, places](int row) {
        _placesRow->setValue(places[row]);
    });
}

void TopicShareTimeTableVC::save() {
    const int places = _placesRow->value().toInt();
    if (const QString missing = _termsView->whatIsMissing(); !missing.isEmpty() || places == 0)
        return Alert::show("温馨提示", missing.isEmpty() ? "请选择人数" : missing, "好的");
    if (!requireLogin(*this))
        return;

    const qint64 start = _termsView->start().toSecsSinceEpoch();
    const Signal<Ref<Schedule>> saving =
        _schedule
            ? _schedule->editScheduleWithQty(places, start, _termsView->minutes(), _termsView->price())
            : Schedule::shareScheduleWithTopicId(_topicId, places, start, _termsView->minutes(), _termsView->price());
    const auto report = _schedule ? Alert::reporter("保存失败") : reportChange("保存", "话题的可约时间");
    submit(saving.onError(report), [this] {
        // For the topic's page or a list, if the user has gone back to it meanwhile.
        ModelCenter::sharedCenter().refreshList.execute();
        popSelf();
    });
}

} // namespace mirovo
