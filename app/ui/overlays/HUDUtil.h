#pragma once

#include "app/ui/overlays/ProgressHUD.h"

#include <QPointer>

namespace mirovo {

/// The three kinds of passing overlay. A null view means the window.
class HUDUtil {
public:
    /// A spinner, which the caller hides.
    static QPointer<ProgressHUD> showLoadingView(QWidget* view);
    /// A text in the middle, for two seconds.
    static void showTextView(QWidget* view, const QString& text);
    /// An empty tip shows nothing.
    static void showToastView(QWidget* view, const QString& tip);
};

} // namespace mirovo
