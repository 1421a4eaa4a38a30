#pragma once

#include "app/shell/platform/Device.h"

#include <QWidget>

namespace mirovo {

/// A window in place of a phone: minimised is in the background, and the icon's badge stands in the title.
class DesktopDevice : public Device, private QObject {
public:
    explicit DesktopDevice(QWidget& window);

private:
    void showBadge();
    bool eventFilter(QObject* window, QEvent* event) override;

    QWidget& _window;
    DisposeBag _bag;
};

} // namespace mirovo
