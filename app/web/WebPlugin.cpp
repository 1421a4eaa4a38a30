#include "app/web/WebPlugin.h"

#include "app/base/Urls.h"

#include <QDesktopServices>
#include <QLoggingCategory>
#include <QQuickWindow>
#include <QSslCertificate>
#include <QSslError>
#include <QWebEngineCertificateError>
#include <QWebEngineDownloadRequest>
#include <QWebEngineProfile>
#include <QWebEngineSettings>
#include <QWebEngineView>

#include <unistd.h>

namespace {

/// The engine knows only the authorities that it brings along; the service may have one that this system trusts.
bool isTrustedHere(const QWebEngineCertificateError& fault) {
    return fault.type() == QWebEngineCertificateError::CertificateAuthorityInvalid &&
           QSslCertificate::verify(fault.certificateChain(), fault.url().host()).isEmpty();
}

/// Links lead to other web pages. What the engine has no page for, such as a PDF file or a phone number, is left to the
/// desktop's own programs.
class WebPage : public QWebEnginePage {
public:
    explicit WebPage(QObject* parent) : QWebEnginePage(parent) {
        connect(this, &QWebEnginePage::certificateError, this, [](QWebEngineCertificateError fault) {
            if (isTrustedHere(fault))
                fault.acceptCertificate();
        });
        connect(profile(), &QWebEngineProfile::downloadRequested, this, [this](QWebEngineDownloadRequest* file) {
            if (file->page() == this && mirovo::isWebUrl(file->url()))
                QDesktopServices::openUrl(file->url());
        });
    }

protected:
    /// There is one window, so what asks for another opens in its place.
    QWebEnginePage* createWindow(WebWindowType) override { return this; }

    bool acceptNavigationRequest(const QUrl& url, NavigationType type, bool isMainFrame) override {
        if (type == NavigationTypeLinkClicked && (url.scheme() == "mailto" || url.scheme() == "tel"))
            QDesktopServices::openUrl(url);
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
