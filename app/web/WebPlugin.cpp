#include "app/web/WebPlugin.h"

#include "app/base/Urls.h"

#include <QLoggingCategory>
#include <QQuickWindow>
#include <QWebEngineSettings>
#include <QWebEngineView>

#include <unistd.h>

namespace {

/// Links lead to other web pages, and nowhere else.
class WebPage : public QWebEnginePage {
public:
    using QWebEnginePage::QWebEnginePage;

protected:
    bool acceptNavigationRequest(const QUrl& url, NavigationType, bool isMainFrame) override {
        return !isMainFrame || mirovo::isWebUrl(url);
    }
};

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
    auto* view = new QWebEngineView;
    view->setPage(new WebPage(view));
    view->setContextMenuPolicy(Qt::NoContextMenu);
    view->settings()->setAttribute(QWebEngineSettings::ShowScrollBars, false);
    view->load(url);
    return view;
}
