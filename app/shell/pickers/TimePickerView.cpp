#include "app/shell/pickers/TimePickerView.h"

namespace mirovo {

TimePickerView::TimePickerView(const QList<QStringList>& data, ResultBlock result)
    : PickerSheet(new PickerView, {.duration = 500ms, .cover = QColor::fromRgbF(0, 0, 0, 0.4f)}),
      _result(std::move(result)) {
    keyboardTool().setBackgroundColor(QColor(243, 243, 243));
    for (Button* button : {keyboardTool().leftButton.get(), keyboardTool().rightButton.get()})
        button->setTitleColor(QColor(93, 126, 157));
    wheel().setFontSize(20);
    wheel().setColumns(data);
    if (data.size() == 2) {
        wheel().column(0).setAlignment(Qt::AlignRight);
        wheel().column(1).setAlignment(Qt::AlignLeft);
    }
}

void TimePickerView::confirmed() {
    QStringList chosen;
    for (int column = 0; column < wheel().numberOfColumns(); ++column)
        chosen << wheel().column(column).selectedTitle();
    if (_result)
        _result(chosen.join('-'));
}

void TimePickerView::tapped(QPoint position) {
    if (position.y() < keyboardTool().y())
        disappear(true);
}

} // namespace mirovo
