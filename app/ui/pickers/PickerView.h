#pragma once

#include "app/ui/pickers/PickerWheel.h"

namespace mirovo {

/// Wheels of texts side by side.
class PickerView : public View {
public:
    explicit PickerView(QWidget* parent = nullptr);

    /// One list of row titles for each column; every column starts at its first row.
    void setColumns(const QList<QStringList>& columns);
    int numberOfColumns() const { return int(_wheels.size()); }
    /// To read or set a column's selected row, or give it other titles.
    PickerWheel& column(int index) const { return *_wheels.at(index); }
    /// The column and the row of each choice of the user's.
    Signal<std::pair<int, int>> rowSelected() const { return _rowSelected; }

    QSize sizeHint() const override { return {0, 216}; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    std::vector<PickerWheel*> _wheels;
    Subject<std::pair<int, int>> _rowSelected;
};

} // namespace mirovo
