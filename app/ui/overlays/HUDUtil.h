#pragma once

#include "app/base/Signal.h"
#include "app/ui/overlays/ProgressHUD.h"

#include <QPointer>

namespace mirovo {

/// The three kinds of passing overlay. A null view means the window.
class HUDUtil {
public:
    /// A spinner, which the caller hides.
    static QPointer<ProgressHUD> showLoadingView(QWidget* view);
    /// `call` under a spinner over the whole window, which goes before the subscriber hears of the call's outcome.
    template <class T>
    static Signal<T> whileLoading(const Signal<T>& call) {
        return Signal<T>([call](const Sink<T>& sink) {
            const auto end = [overlay = showLoadingView(nullptr)] {
                if (overlay)
                    overlay->hide(true);
            };
            sink.onDispose(end);
            call.onValue(end).finally(end).feed(sink);
        });
    }
    /// A text in the middle, for two seconds.
    static void showTextView(QWidget* view, const QString& text);
    /// An empty tip shows nothing.
    static void showToastView(QWidget* view, const QString& tip);
};

} // namespace mirovo
