#include "app/main/program/PluginWebEngine.h"
#include "tests/app/support/Await.h"
#include "tests/app/support/ScriptedServer.h"
#include "tests/rtc/util/LoopbackServer.h"
#include "tests/rtc/util/SecureServer.h"
#include "tests/support/TempDir.h"

#include <QDesktopServices>
#include <QSslConfiguration>
#include <QTest>
#include <QTextBrowser>
#include <QWebEngineView>

/// The address sanitizer would report the engine: it frees some objects by another size than theirs, and leaves others.
extern "C" const char* __asan_default_options() {
    return "new_delete_type_mismatch=0:detect_leaks=0";
}

namespace mirovo {
namespace {

using namespace std::chrono_literals;
using support::runUntil;

/// The real engine, in the app's view.
struct WebPage : testing::Test {
    std::unique_ptr<QWidget> open(const QUrl& url) {
        auto view = engine.makeView(url);
        view->resize(375, 600);
        view->show();
        return view;
    }

    const support::TempDir folder;
    PluginWebEngine engine;
};

TEST_F(WebPage, WhatAsksForAnotherWindowOpensInItsPlace) {
    for (const QByteArray page : {"<a id=link target=_blank href=/next>.</a><script>link.click()</script>",
                                  "<script>window.open('/next')</script>"}) {
        support::ScriptedServer server;
        server.answer(page, "text/html");
        const auto view = open(server.url());
        EXPECT_TRUE(runUntil([&] {
            return std::ranges::any_of(server.requests, [](const auto& asked) { return asked.line == "GET /next"; });
        })) << page.toStdString();
    }
}

TEST_F(WebPage, WhatItHasNoPageForIsLeftToTheDesktop) {
    // Qt finds a handler by the name of its method, which may be a signal.
    QTextBrowser desktop;
    QStringList opened;
    QObject::connect(&desktop, &QTextBrowser::anchorClicked, [&](const QUrl& url) { opened << url.toString(); });
    for (const char* scheme : {"http", "mailto"})
        QDesktopServices::setUrlHandler(scheme, &desktop, "anchorClicked");

    support::ScriptedServer files;
    const QString file = files.url("file.pdf").toString();
    files.answer("<script>location = '/file.pdf'</script>", "text/html");
    files.answer("%PDF", "application/pdf");
    const auto list = open(files.url());
    EXPECT_TRUE(runUntil([&] { return opened.contains(file); }));

    support::ScriptedServer server;
    const QString mail = "mailto:help@example.org";
    server.answer("<a style='position:fixed; inset:0' href='" + mail.toUtf8() + "'>.</a>", "text/html");
    const auto contact = open(server.url());
    // The page takes clicks once it is drawn.
    EXPECT_TRUE(runUntil([&] {
        QTest::mouseClick(contact->focusProxy(), Qt::LeftButton);
        return opened.contains(mail);
    }));
    for (const char* scheme : {"http", "mailto"})
        QDesktopServices::unsetUrlHandler(scheme);
}

TEST_F(WebPage, ShowsWhatThisSystemsAuthoritiesVouchForAndNothingElse) {
    struct Case {
        const char* name;
        support::SecureServer::Certificate certificate;
        bool isTrusted;
        bool isShown;
    };
    const Case cases[] = {
        {"a private authority", {}, true, true},
        {"an unknown one", {}, false, false},
        {"expired", {.lifetime = -1min}, true, false},
        {"for another host", {.host = "127.0.0.2"}, true, false},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        support::SecureServer secure(test.certificate);
        secure.server().Get("/", [](const httplib::Request&, httplib::Response& answer) { answer.body = "hello"; });
        const support::LoopbackServer serving(secure.server());
        if (test.isTrusted) {
            const std::string file = folder / "authority.crt";
            secure.saveCertificate(file);
            auto trusting = QSslConfiguration::defaultConfiguration();
            trusting.setCaCertificates(QSslCertificate::fromPath(QString::fromStdString(file)));
            QSslConfiguration::setDefaultConfiguration(trusting);
        }

        const auto view = open(QUrl(QString::fromStdString(serving.url("https"))));
        std::optional<bool> isShown;
        QObject::connect(dynamic_cast<QWebEngineView*>(view.get()), &QWebEngineView::loadFinished,
                         [&](bool hasSucceeded) { isShown = hasSucceeded; });
        EXPECT_TRUE(runUntil([&] { return isShown.has_value(); }));
        EXPECT_EQ(isShown, test.isShown);
    }
}

} // namespace
} // namespace mirovo
