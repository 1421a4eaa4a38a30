#pragma once

#include "app/main/desktop/IdleInhibitor.h"
#include "app/shell/platform/Device.h"

#include <QWidget>

namespace mirovo {

/// A window in place of a phone: minimised is in the background, and inactive while the user is in another program. The
/// icon's badge stands in the title.
class DesktopDevice : public Device, private QObject {
public:
    explicit DesktopDevice(QWidget& window);

private:
    void showBadge();
    void followWindow();
    bool eventFilter(QObject* window, QEvent* event) override;

    QWidget& _window;
    std::optional<IdleInhibitor> _idleInhibitor;
    DisposeBag _bag;
};

} // namespace mirovo
