#pragma once

#include "app/shell/pickers/PickerSheet.h"
#include "app/ui/pickers/DatePicker.h"

namespace mirovo {

/// A sheet with wheels for a time of day or, with `datePicker().setMode`, for a day.
class XKDatePicker : public PickerSheet {
public:
    XKDatePicker();

    DatePicker& datePicker() const { return static_cast<DatePicker&>(wheel()); }
    void setCurrentDate(const QDateTime& date) { datePicker().setDate(date); }
    void setMinDate(const QDateTime& date) { datePicker().setMinimumDate(date); }
    void setMaxDate(const QDateTime& date) { datePicker().setMaximumDate(date); }

    /// The wheels' date, on confirm.
    Signal<QDateTime> valueChangeObj() const { return _confirmed; }

    static QDateTime getThreeDaysLaterDate();

private:
    void confirmed() override { _confirmed.send(datePicker().date()); }

    Subject<QDateTime> _confirmed;
};

} // namespace mirovo
