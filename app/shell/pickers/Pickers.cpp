#include "app/shell/pickers/Pickers.h"

#include "app/shell/pickers/XKPickerView.h"

namespace mirovo {

Signal<QDateTime> pickDate(QWidget& view, DatePicker::Mode mode, const QDateTime& current, const QDateTime& earliest,
                           const QDateTime& latest) {
    auto* sheet = new XKDatePicker;
    sheet->datePicker().setMode(mode);
    sheet->setCurrentDate(current);
    sheet->setMinDate(earliest);
    sheet->setMaxDate(latest);
    sheet->showToView(&view);
    return sheet->valueChangeObj().first();
}

Signal<int> pickRow(QWidget& view, const QStringList& titles, int current) {
    const auto chosen = std::make_shared<Subject<int>>();
    auto* sheet = new XKPickerView;
    sheet->datas = {titles};
    sheet->pickerBlock = [chosen](int /*component*/, int row) { chosen->send(row); };
    sheet->showToView(&view);
    sheet->pickerView().column(0).selectRow(std::max(current, 0), false);
    return chosen->first();
}

} // namespace mirovo
