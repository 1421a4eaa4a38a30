#pragma once

#include "app/shell/pickers/PickerSheet.h"

namespace mirovo {

/// A sheet with one or more columns of texts.
class XKPickerView : public PickerSheet {
public:
    XKPickerView();

    /// The titles of each column, as they are when the sheet is shown.
    QList<QStringList> datas;
    /// On confirm, once for each column, from the left.
    std::function<void(int component, int row)> pickerBlock;

    PickerView& pickerView() const { return wheel(); }

private:
    void willShow() override { wheel().setColumns(datas); }
    void confirmed() override;
};

} // namespace mirovo
