#pragma once

#include "app/base/MainQueue.h"
#include "app/main/desktop/IdleInhibitor.h"
#include "app/shell/platform/Device.h"

#include <QWidget>

namespace mirovo {

/// A window in place of a phone: minimised is in the background, and inactive while the user is in another program. The
/// icon's badge stands in the title.
///
/// Nobody minimises a window before they close the lid or work beside it. So the first touch after a long time has the
/// screen in front load anew. No timer does, since a load tells the service that the user has seen what it brings.
class DesktopDevice : public Device, private QObject {
public:
    explicit DesktopDevice(QWidget& window);

private:
    void showBadge();
    void followWindow();
    void noticeTouch();
    bool isTouch(const QEvent& event) const;
    bool eventFilter(QObject* receiver, QEvent* event) override;

    QWidget& _window;
    QDateTime _lastTouch = MainQueue::now();
    std::optional<IdleInhibitor> _idleInhibitor;
    DisposeBag _bag;
};

} // namespace mirovo
