#include "app/web/WebView.h"

#include "app/base/Urls.h"

#include <QDesktopServices>
#include <QInputDialog>
#include <QLabel>
#include <QMessageBox>
#include <QSslCertificate>
#include <QSslError>
#include <QWebEngineCertificateError>
#include <QWebEngineDownloadRequest>
#include <QWebEngineNewWindowRequest>
#include <QWebEngineProfile>
#include <QWebEngineScript>
#include <QWebEngineSettings>

namespace {

using namespace std::chrono_literals;

/// Leaves the address to the desktop's own programs, but not as often as a page could ask for it without a touch.
void openOutside(const QUrl& url) {
    static QDeadlineTimer pause;
    if (!pause.hasExpired())
        return;
    pause.setRemainingTime(3s);
    QDesktopServices::openUrl(url);
}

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
        settings()->setAttribute(QWebEngineSettings::ShowScrollBars, false);
        connect(this, &QWebEnginePage::certificateError, this, [](QWebEngineCertificateError fault) {
            if (isTrustedHere(fault))
                fault.acceptCertificate();
        });
        // The page that asked for a file may be gone by now, and Qt 6.4 crashes when asked which it was.
        [[maybe_unused]] static const auto files =
            connect(profile(), &QWebEngineProfile::downloadRequested, [](QWebEngineDownloadRequest* file) {
                if (mirovo::isWebUrl(file->url()))
                    openOutside(file->url());
            });
    }

protected:
    bool acceptNavigationRequest(const QUrl& url, NavigationType, bool isMainFrame) override {
        const QString scheme = url.scheme();
        if (scheme == "mailto" || scheme == "tel")
            openOutside(url);
        // Any other scheme that is accepted in a frame, the engine leaves to the desktop too.
        return mirovo::isWebUrl(url) || (!isMainFrame && (scheme == "about" || scheme == "blob" || scheme == "data"));
    }

    // Qt's own dialogs show a quotation mark or an "&" as HTML writes it, and a prompt's answer goes back like that.
    void javaScriptAlert(const QUrl&, const QString& text) override { askInBox("Alert", text, QMessageBox::Ok); }
    bool javaScriptConfirm(const QUrl&, const QString& text) override {
        return askInBox("Confirm", text, QMessageBox::Ok | QMessageBox::Cancel);
    }
    bool javaScriptPrompt(const QUrl&, const QString& text, const QString& preset, QString* answer) override {
        return ask([&](QWidget* view) {
            QInputDialog dialog(view);
            dialog.setWindowTitle(titleOf("Prompt"));
            // A single "&" would underline the letter behind it.
            dialog.setLabelText(QString(text).replace("&", "&&"));
            auto* label = dialog.findChild<QLabel*>();
            label->setTextFormat(Qt::PlainText);
            // Else a long sentence makes the dialog wider than the phone, and the buttons lie outside.
            label->setWordWrap(true);
            label->setMaximumWidth(view->width() * 9 / 10);
            dialog.setTextValue(preset);
            if (dialog.exec() == QDialog::Rejected)
                return false;
            *answer = dialog.textValue();
            return true;
        });
    }

private:
    bool askInBox(const QString& kind, const QString& text, QMessageBox::StandardButtons buttons) {
        return ask([&](QWidget* view) {
            QMessageBox box(QMessageBox::Information, titleOf(kind), text, buttons, view);
            box.setTextFormat(Qt::PlainText);
            return box.exec() == QMessageBox::Ok;
        });
    }

    bool ask(const std::function<bool(QWidget*)>& question) {
        auto* view = static_cast<WebView*>(QWebEngineView::forPage(this));
        return view && view->ask([&] { return question(view); });
    }

    QString titleOf(const QString& kind) const { return "Javascript " + kind + " - " + url().toString(); }
};

/// Only what the user sees may be heard or open a window. A script behind it could do so without end.
void setSeen(QWebEnginePage& page, bool isSeen) {
    page.setAudioMuted(!isSeen);
    page.settings()->setAttribute(QWebEngineSettings::JavascriptCanOpenWindows, isSeen);
}

} // namespace

WebView::WebView() : _pages(new QObject(this)) {
    // Asked for its page before it has one, the engine's view would make another.
    setPage(makePage());
    setSeen(*page(), true);
    setContextMenuPolicy(Qt::NoContextMenu);
}

WebView::~WebView() {
    // What a page asks stands in a dialog on the stack, which the view must not delete, and the page has to outlive it.
    for (QDialog* question : findChildren<QDialog*>()) {
        question->setParent(nullptr);
        _pages->setParent(nullptr);
        connect(question, &QObject::destroyed, _pages, &QObject::deleteLater);
        question->reject();
    }
}

bool WebView::ask(const std::function<bool()>& question) {
    constexpr int MostInARow = 10;
    if (_quietSecond.hasExpired())
        _questionsInARow = 0;
    const bool isSeen = isVisible() && _questionsInARow < MostInARow;
    const QPointer<WebView> self(this);
    const bool answer = isSeen && question();
    // The user may have closed the view in place of an answer.
    if (self) {
        _questionsInARow += isSeen;
        _quietSecond.setRemainingTime(1s);
    }
    return answer;
}

QWebEnginePage* WebView::makePage() {
    auto* page = new WebPage(_pages);
    setSeen(*page, false);
    connect(page, &QWebEnginePage::newWindowRequested, this, [this, page](QWebEngineNewWindowRequest& request) {
        // Only a user's tap just before the page went out of sight leads here. Qt 6.4 would crash when it comes back.
        if (page != this->page()) {
            _previous = nullptr;
            return page->deleteLater();
        }
        if (_next)
            _next->deleteLater();
        _next = makePage();
        request.openIn(_next);
    });
    // Every page that arrives has a title, if only its address.
    connect(page, &QWebEnginePage::titleChanged, this, [this, page] {
        if (page == _next)
            showWhenLoaded(page);
    });
    connect(page, &QWebEnginePage::windowCloseRequested, this, [this, page] { close(page); });
    return page;
}

void WebView::present(QWebEnginePage* window) {
    setSeen(*page(), false);
    setPage(window);
    setSeen(*window, true);
}

void WebView::showWhenLoaded(QWebEnginePage* window) {
    // Qt 6.4 crashes when it paints a window whose empty first page was only written into. A script can give such a
    // page any title and web address, but no record of a load.
    window->runJavaScript("performance.getEntriesByType('navigation').length", QWebEngineScript::ApplicationWorld,
                          [this, window](const QVariant& loads) {
                              if (loads.toInt() == 0 || window != _next || !mirovo::isWebUrl(window->url()))
                                  return;
                              if (_previous)
                                  _previous->deleteLater();
                              _previous = page();
                              present(std::exchange(_next, nullptr));
                          });
}

void WebView::close(QWebEnginePage* window) {
    if (window == page() && _previous)
        present(std::exchange(_previous, nullptr));
    else if (window == _next)
        _next = nullptr;
    else
        return;
    window->deleteLater();
}
