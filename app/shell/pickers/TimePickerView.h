#pragma once

#include "app/shell/pickers/PickerSheet.h"

namespace mirovo {

/// A sheet that hands over one value, or a range of two as "first-last". It doesn't follow a finger.
class TimePickerView : public PickerSheet {
public:
    using ResultBlock = std::function<void(const QString& choice)>;

    /// One column of values, or two for a range.
    TimePickerView(const QList<QStringList>& data, ResultBlock result);

    bool beginDrag(QPointF) override { return false; }

private:
    void confirmed() override;
    void tapped(QPoint position) override;

    ResultBlock _result;
};

} // namespace mirovo
