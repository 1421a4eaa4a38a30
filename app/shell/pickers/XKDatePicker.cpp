#include "app/shell/pickers/XKDatePicker.h"

namespace mirovo {

XKDatePicker::XKDatePicker() : PickerSheet(new DatePicker, {}) {}

QDateTime XKDatePicker::getThreeDaysLaterDate() {
    return MainQueue::now().addSecs(std::chrono::seconds(3 * 24h).count());
}

} // namespace mirovo
