#include "app/web/WebPlugin.h"

#include "app/web/WebView.h"

#include <QLoggingCategory>
#include <QQuickWindow>

#include <unistd.h>

namespace {

void prepareEngine() {
    // A graphics context would have to be made before the application is, at a cost to every start.
    QQuickWindow::setGraphicsApi(QSGRendererInterface::Software);
    // The engine would describe that context in its log, and crash for want of one.
    QLoggingCategory::setFilterRules("qt.webenginecontext.info=false");
    // As root the engine refuses to start with its sandbox.
    if (geteuid() == 0)
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
}

} // namespace

QWidget* mirovoMakeWebView(const QUrl& url) {
    [[maybe_unused]] static const bool isPrepared = (prepareEngine(), true);
    auto* view = new WebView;
    view->load(url);
    return view;
}
