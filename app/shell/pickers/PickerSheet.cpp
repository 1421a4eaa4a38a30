#include "app/shell/pickers/PickerSheet.h"

#include "app/ui/screens/Window.h"

namespace mirovo {

PickerSheet::PickerSheet(PickerView* wheel, const Look& look)
    : Overlay(look.duration), _look(look), _wheel(wheel), _tool(KeyboardTool::keyboardTool().release()) {
    _wheel->setParent(this);
    _wheel->setBackgroundColor(theme::White);
    _tool->setParent(this);
    _tool->leftBtnObj().subscribe(this, [this] { disappear(true); });
    _tool->rightBtnObj().subscribe(this, [this] {
        disappear(true);
        confirmed();
    });
}

void PickerSheet::showToView(QWidget* view) {
    willShow();
    endEditing(keyWindow());
    attach(viewOrKeyWindow(view));
    appear(true);
}

bool PickerSheet::beginDrag(QPointF) {
    return true;
}

void PickerSheet::dragBy(QPointF step) {
    _lastStep = step.y();
    setPresence(std::clamp(presence() - step.y() / panelHeight(), 0.0, 1.0));
}

void PickerSheet::endDrag(QPointF) {
    _lastStep >= 0 ? disappear(true) : appear(true);
}

void PickerSheet::arrange() {
    const int top = height() - qRound(panelHeight() * presence());
    _tool->setGeometry(0, top, width(), _tool->height());
    _wheel->setGeometry(0, top + _tool->height(), width(), _look.wheelHeight);
    QColor cover = _look.cover;
    cover.setAlphaF(float(cover.alphaF() * presence()));
    setBackgroundColor(cover);
}

void PickerSheet::tapped(QPoint position) {
    if (!_wheel->geometry().contains(position))
        disappear(true);
}

} // namespace mirovo
