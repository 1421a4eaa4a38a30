#include "app/ui/overlays/HUDUtil.h"

#include "app/ui/overlays/Toast.h"
#include "app/ui/screens/Window.h"

namespace mirovo {

QPointer<ProgressHUD> HUDUtil::showLoadingView(QWidget* view) {
    auto* overlay = new ProgressHUD(viewOrKeyWindow(view));
    overlay->show(true);
    return overlay;
}

void HUDUtil::showTextView(QWidget* view, const QString& text) {
    auto* overlay = new ProgressHUD(viewOrKeyWindow(view), text);
    overlay->show(true);
    MainQueue::after(overlay, 2s, [overlay] { overlay->hide(true); });
}

void HUDUtil::showToastView(QWidget* view, const QString& tip) {
    if (!tip.isEmpty())
        Toast::enqueue(viewOrKeyWindow(view), tip);
}

} // namespace mirovo
