#include "app/main/desktop/XScreenSaver.h"

#include <QGuiApplication>

// Last, for their macros.
#include <X11/Xlib.h>
#include <X11/extensions/scrnsaver.h>

namespace mirovo {

void suspendXScreenSaver(bool suspended) {
    const auto* x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    // Qt's platform without a screen says that it has one, and may lack the display.
    if (Display* display = x11 ? x11->display() : nullptr) {
        XScreenSaverSuspend(display, suspended);
        XFlush(display);
    }
}

} // namespace mirovo
