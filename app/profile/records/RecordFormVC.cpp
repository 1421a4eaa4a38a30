#include "app/profile/records/RecordFormVC.h"

#include "app/base/Combine.h"
#include "app/base/Dates.h"
#include "app/shell/pickers/Pickers.h"
#include "app/shell/pickers/TimePickerView.h"
#include "app/shell/routes/Slots.h"

namespace mirovo {

namespace {

const QString DateFormat = "yyyy-MM-dd";
/// The full-width hyphen.
const QString PeriodSeparator = "－";
const QString UntilNow = "至今";
constexpr auto EarliestDate = "1950-01-01";
constexpr auto LatestDate = "2016-12-30";

QString ifDate(const QString& text) {
    return parseDate(text, DateFormat).isValid() ? text : QString();
}

} // namespace

RecordFormVC::RecordFormVC(Description description, Values initial)
    : _description(std::move(description)), _initial(std::move(initial)) {
    action("educationClick:", &RecordFormVC::chooseDegree);
    action("doStartDate:", [this] { chooseDate(*_startRow); });
    action("doEndDate:", [this] { isLast() ? endEditing(view()) : chooseDate(*_endRow); });
    action("doLast:", [this] { setLast(!isLast()); });
    action("deleteClick:", [this] { finish(remove()); });
}

void RecordFormVC::viewDidLoad() {
    setTitle(_description.title);
    _saveButton = &navigationBar().addRightButton("保存", {}, [this] { finish(save(values())); });
    _saveButton->setTitleColor(theme::DisabledBarText, Button::Disabled);
    _placeLabel->setText(_description.placeCaption);
    _placeField->setPlaceholderText("请输入" + _description.placeCaption);
    _subjectLabel->setText(_description.subjectCaption);
    _subjectField->setPlaceholderText("请输入" + _description.subjectCaption);
    _degreeView->setVisible(_description.hasDegree);
    _deleteButton->setHidden(_description.isNew);

    _placeField->setText(_initial.place);
    _subjectField->setText(_initial.subject);
    _degreeRow->setValue(_initial.degree);
    showPeriod(_initial.period);
    _initial = values();
    merge(_placeField->textSignal(), _subjectField->textSignal(), _degreeRow->valueSignal(), _startRow->valueSignal(),
          _endRow->valueSignal())
        .subscribe(bag(), [this] { updateSaveButton(); });
}

void RecordFormVC::showPeriod(const QString& period) {
    const QStringList parts = period.split(PeriodSeparator);
    setLast(parts.value(1) == UntilNow);
    _startRow->setValue(ifDate(parts.value(0)));
    _endRow->setValue(ifDate(parts.value(1)));
}

void RecordFormVC::updateSaveButton() {
    const bool hasTexts = !_placeField->text().isEmpty() && !_subjectField->text().isEmpty() &&
                          (!_description.hasDegree || !_degreeRow->value().isEmpty());
    const bool hasPeriod = !_startRow->value().isEmpty() && (isLast() || !_endRow->value().isEmpty());
    _saveButton->setEnabled(hasTexts && hasPeriod);
}

void RecordFormVC::chooseDegree() {
    const QStringList degrees{"大专", "本科", "硕士", "博士", "博士后"};
    (new TimePickerView({degrees}, [this](const QString& degree) {
        _degreeRow->setValue(degree);
    }))->showToView(&view());
}

void RecordFormVC::chooseDate(ChoiceRow& row) {
    pickDate(view(), DatePicker::Mode::Date, MainQueue::now(), parseDate(EarliestDate, DateFormat),
             parseDate(LatestDate, DateFormat))
        .subscribe(bag(), [&row](const QDateTime& date) { row.setValue(formatDate(date, DateFormat)); });
}

void RecordFormVC::setLast(bool isLast) {
    _lastButton->setSelected(isLast);
    _endRow->setPrompt(isLast ? QString() : "请选择");
    _endRow->setValue({});
}

RecordFormVC::Values RecordFormVC::values() const {
    const QString period = _startRow->value() + PeriodSeparator + (isLast() ? UntilNow : _endRow->value());
    return {_placeField->text(), _subjectField->text(), period, _degreeRow->value()};
}

void RecordFormVC::reportLostAnswer(const Error& error) {
    if (error.isRefusal())
        return;
    reportChange("保存", "已有的经历")(error);
    // The list behind the form shows the profile. The network may be back only when the user goes there to look.
    const auto leaving = appearanceChanges().filter([](Appearance now) { return now == Appearance::Disappearing; });
    _profileLoads = merge(Signal<Unit>::just({}), leaving.toUnit()).listen([] {
        if (const Ref<User>& user = ModelCenter::sharedCenter().loginUser())
            user->userInfo().start();
    });
}

void RecordFormVC::finish(const Signal<Unit>& change) {
    // Nobody would be told that the service refuses it for want of a login.
    if (requireLogin(*this))
        submit(_description.isNew ? change.onError([this](const Error& error) { reportLostAnswer(error); }) : change,
               [this] { popSelf(); });
}

} // namespace mirovo
