#pragma once

#include "app/ui/pickers/PickerView.h"

#include <QDateTime>

namespace mirovo {

/// Wheels for a time of day or for a day. The part that they don't show stays as it was set, and the whole stays
/// between the limits. It starts at the present moment, in time mode.
class DatePicker : public PickerView {
public:
    enum class Mode { Time, Date };

    explicit DatePicker(QWidget* parent = nullptr);

    void setMode(Mode mode);
    QDateTime date() const { return _date; }
    /// An invalid date is ignored.
    void setDate(const QDateTime& date);
    /// An invalid date is no limit.
    void setMinimumDate(const QDateTime& date);
    void setMaximumDate(const QDateTime& date);

private:
    void keep(QDateTime date, bool animated);
    QDateTime dateOnWheels() const;

    Mode _mode = Mode::Time;
    QDateTime _date;
    QDateTime _minimum;
    QDateTime _maximum;
};

} // namespace mirovo
