#include "app/ui/pickers/DatePicker.h"

#include "app/base/MainQueue.h"

namespace mirovo {

namespace {

constexpr int FirstYear = 1900;
constexpr int LastYear = 2100;

QStringList numbers(int first, int last, const QString& unit, int digits = 0) {
    QStringList titles;
    for (int number = first; number <= last; ++number)
        titles << QString("%1%2").arg(number, digits, 10, QChar('0')).arg(unit);
    return titles;
}

} // namespace

DatePicker::DatePicker(QWidget* parent) : PickerView(parent), _date(MainQueue::now()) {
    setMode(Mode::Time);
    rowSelected().subscribe(this, [this] { keep(dateOnWheels(), true); });
}

void DatePicker::setMode(Mode mode) {
    _mode = mode;
    if (mode == Mode::Time) {
        setColumns({numbers(0, 23, "时", 2), numbers(0, 59, "分", 2)});
        column(0).setAlignment(Qt::AlignRight);
        column(1).setAlignment(Qt::AlignLeft);
    } else {
        setColumns({numbers(FirstYear, LastYear, "年"), numbers(1, 12, "月"), {}});
    }
    keep(_date, false);
}

void DatePicker::setDate(const QDateTime& date) {
    if (date.isValid())
        keep(date, false);
}

void DatePicker::setMinimumDate(const QDateTime& date) {
    _minimum = date;
    keep(_date, false);
}

void DatePicker::setMaximumDate(const QDateTime& date) {
    _maximum = date;
    keep(_date, false);
}

void DatePicker::keep(QDateTime date, bool animated) {
    if (_maximum.isValid())
        date = std::min(date, _maximum);
    if (_minimum.isValid())
        date = std::max(date, _minimum);
    _date = date.toLocalTime();

    if (_mode == Mode::Time) {
        column(0).selectRow(_date.time().hour(), animated);
        column(1).selectRow(_date.time().minute(), animated);
        return;
    }
    const QDate day = _date.date();
    if (column(2).titles().size() != day.daysInMonth())
        column(2).setTitles(numbers(1, day.daysInMonth(), "日"));
    column(0).selectRow(day.year() - FirstYear, animated);
    column(1).selectRow(day.month() - 1, animated);
    column(2).selectRow(day.day() - 1, animated);
}

QDateTime DatePicker::dateOnWheels() const {
    if (_mode == Mode::Time)
        return {_date.date(), QTime(column(0).selectedRow(), column(1).selectedRow())};
    const QDate month(FirstYear + column(0).selectedRow(), column(1).selectedRow() + 1, 1);
    return {month.addDays(std::min(column(2).selectedRow(), month.daysInMonth() - 1)), _date.time()};
}

} // namespace mirovo
