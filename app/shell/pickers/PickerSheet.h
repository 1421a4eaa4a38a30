#pragma once

#include "app/shell/pickers/KeyboardTool.h"
#include "app/ui/overlays/Overlay.h"
#include "app/ui/pickers/PickerView.h"

namespace mirovo {

/// A wheel under a tool bar that slides up over a dimmed host. Make one with `new` for each showing: from `showToView`
/// on its host owns it, and it removes itself when it is cancelled or confirmed, or at a tap beside it.
class PickerSheet : public Overlay {
public:
    /// Over the window when `view` is null.
    void showToView(QWidget* view);
    KeyboardTool& keyboardTool() { return *_tool; }

    /// The sheet follows a finger on its cover or tool bar, and goes the way that the finger last went.
    bool beginDrag(QPointF direction) override;
    void dragBy(QPointF step) override;
    void endDrag(QPointF velocity) override;

protected:
    struct Look {
        int wheelHeight = 216;
        MainQueue::Duration duration = 300ms;
        QColor cover = QColor(0x55, 0x55, 0x55, 128);
    };

    /// Takes the wheel.
    PickerSheet(PickerView* wheel, const Look& look);

    PickerView& wheel() const { return *_wheel; }
    virtual void willShow() {}
    /// The sheet has begun to go.
    virtual void confirmed() = 0;

private:
    int panelHeight() const { return _tool->height() + _look.wheelHeight; }
    void arrange() override;
    void tapped(QPoint position) override;

    Look _look;
    PickerView* _wheel;
    KeyboardTool* _tool;
    double _lastStep = 0;
};

} // namespace mirovo
