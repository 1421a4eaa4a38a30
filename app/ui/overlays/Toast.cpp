#include "app/ui/overlays/Toast.h"

#include "app/ui/controls/Label.h"
#include "app/ui/overlays/ProgressHUD.h"

namespace mirovo {

Toast::Toast(QWidget& view, const QString& text)
    : Overlay(200ms), _panel(makeDarkPanel(new Label(text, theme::font(16), theme::White), 10, this)) {
    attach(view);
}

void Toast::enqueue(QWidget& view, const QString& text) {
    new Toast(view, text);
    showNext(view);
}

void Toast::showNext(QWidget& view) {
    Toast* next = nullptr;
    for (QObject* child : view.children()) {
        auto* toast = dynamic_cast<Toast*>(child);
        if (toast && !toast->isHidden())
            return;
        if (toast && !toast->_started && !next)
            next = toast;
    }
    if (!next)
        return;
    next->_started = true;
    next->appear(true);
    MainQueue::after(next, 3s, [next] { next->disappear(true); });
}

void Toast::arrange() {
    // Clear of a tab bar or a row of controls.
    constexpr int BottomGap = 64;
    const QSize panel = darkPanelSize(*_panel, size());
    _panel->setGeometry({{(width() - panel.width()) / 2, std::max(0, height() - panel.height() - BottomGap)}, panel});
    _panel->setAlpha(presence());
    setMask(_panel->geometry());
}

void Toast::hideEvent(QHideEvent*) {
    if (isLeaving())
        MainQueue::post(parent(), [view = parentWidget()] { showNext(*view); });
}

} // namespace mirovo
