#include "app/shell/pickers/XKPickerView.h"

namespace mirovo {

XKPickerView::XKPickerView() : PickerSheet(new PickerView, {.wheelHeight = 160}) {}

void XKPickerView::confirmed() {
    for (int column = 0; pickerBlock && column < wheel().numberOfColumns(); ++column)
        pickerBlock(column, wheel().column(column).selectedRow());
}

} // namespace mirovo
