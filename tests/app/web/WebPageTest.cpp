#include "app/main/program/PluginWebEngine.h"
#include "tests/app/support/Await.h"
#include "tests/app/support/ScriptedServer.h"
#include "tests/rtc/util/LoopbackServer.h"
#include "tests/rtc/util/SecureServer.h"
#include "tests/support/TempDir.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDeadlineTimer>
#include <QDesktopServices>
#include <QElapsedTimer>
#include <QMessageBox>
#include <QSslConfiguration>
#include <QTest>
#include <QTextBrowser>
#include <QTimer>
#include <QWebEngineProfile>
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
    std::unique_ptr<QWebEngineView> open(const QUrl& url) {
        std::unique_ptr<QWebEngineView> view(dynamic_cast<QWebEngineView*>(engine.makeView(url).release()));
        view->resize(375, 600);
        view->show();
        return view;
    }

    const support::TempDir folder;
    PluginWebEngine engine;
};

/// Keeps what is left to the desktop's programs.
struct Desktop {
    Desktop() {
        QObject::connect(&_handler, &QTextBrowser::anchorClicked,
                         [this](const QUrl& url) { opened << url.toString(); });
        for (const char* scheme : Schemes)
            QDesktopServices::setUrlHandler(scheme, &_handler, "anchorClicked");
    }
    ~Desktop() {
        for (const char* scheme : Schemes)
            QDesktopServices::unsetUrlHandler(scheme);
    }

    QStringList opened;

private:
    static constexpr auto Schemes = {"http", "mailto", "other"};

    // Qt finds a handler by the name of its method, which may be a signal.
    QTextBrowser _handler;
};

/// Else a page asks for one, which would take an answer.
const QByteArray NoIcon = "<link rel=icon href=data:,>";

TEST_F(WebPage, WhatAsksForAnotherWindowOpensInItsPlace) {
    struct Case {
        const char* page;
        const char* request;
        const char* fields = "";
    };
    const Case cases[] = {
        {"<a id=link target=_blank href=/next>.</a><script>link.click()</script>", "GET /next"},
        {"<script>window.open('/next')</script>", "GET /next"},
        {"<form id=order target=_blank method=post action=/next><input name=id value=7></form>"
         "<script>order.submit()</script>",
         "POST /next", "id=7"},
        // An empty window stays unseen until it has loaded a page, whatever a script gives it before.
        {"<script>const pay = window.open('');"
         "pay.document.write('<title>pay</title><form method=post action=/next><input name=id value=7></form>');"
         "pay.history.pushState(0, '', '/early');"
         "setTimeout(() => pay.document.forms[0].submit(), 100)</script>",
         "POST /next", "id=7"},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.page);
        support::ScriptedServer server;
        server.answer(NoIcon + test.page, "text/html");
        // Whoever isn't seen yet opens none.
        server.answer(NoIcon + "<script>window.open('')</script>", "text/html");
        const auto view = open(server.url());
        EXPECT_TRUE(runUntil([&] { return view->url().path() == "/next"; }));
        EXPECT_EQ(server.requests.back().line, test.request);
        EXPECT_EQ(server.requests.back().body, test.fields);
    }
}

TEST_F(WebPage, AWindowThatClosesItselfGivesItsPlaceBack) {
    support::ScriptedServer server;
    server.answer(NoIcon + "<script>window.open('/login')</script>", "text/html");
    server.answer(NoIcon, "text/html");
    server.answer(NoIcon, "text/html");
    const auto view = open(server.url());
    const QWebEnginePage* opener = view->page();
    EXPECT_TRUE(runUntil([&] { return view->url().path() == "/login"; }));
    EXPECT_TRUE(opener->isAudioMuted() && !view->page()->isAudioMuted());
    view->page()->runJavaScript("opener.location = '/done'; close()");
    EXPECT_TRUE(runUntil([&] { return view->url().path() == "/done"; }));
    EXPECT_FALSE(opener->isAudioMuted());
}

TEST_F(WebPage, LeavesFilesToTheDesktopButNotAsOftenAsAPageAsks) {
    Desktop desktop;
    support::ScriptedServer server;
    server.answer(NoIcon + "<script>window.open('/file.pdf')</script>", "text/html");
    constexpr int Files = 5;
    for (int file = 0; file < Files; ++file)
        server.answer("%PDF", "application/pdf");
    QElapsedTimer time;
    time.start();
    const auto view = open(server.url());
    int files = 0;
    QObject::connect(view->page()->profile(), &QWebEngineProfile::downloadRequested, view.get(), [&] {
        if (++files < Files)
            view->page()->runJavaScript("window.open('/file.pdf')");
    });
    EXPECT_TRUE(runUntil([&] { return files == Files; }));
    EXPECT_EQ(desktop.opened.value(0), server.url("file.pdf").toString());
    EXPECT_LE(desktop.opened.size(), 1 + time.elapsed() / 3000);
    EXPECT_EQ(view->url(), server.url());
}

TEST_F(WebPage, LeavesMailToTheDesktopAndNoUnknownAddress) {
    Desktop desktop;
    support::ScriptedServer server;
    server.answer("<iframe id=frame></iframe><a style='position:fixed; inset:0' target=_blank "
                  "href='mailto:help@example.org' onclick='frame.src = \"other:thing\"'>.</a>",
                  "text/html");
    const auto view = open(server.url());
    // The page takes clicks once it is drawn. It doesn't follow a link that is clicked again too soon.
    constexpr auto Pause = 500ms;
    QDeadlineTimer pause(Pause);
    EXPECT_TRUE(runUntil([&] {
        if (pause.hasExpired()) {
            QTest::mouseClick(view->focusProxy(), Qt::LeftButton);
            pause.setRemainingTime(Pause);
        }
        return !desktop.opened.empty();
    }));
    EXPECT_EQ(desktop.opened, QStringList("mailto:help@example.org"));
    EXPECT_EQ(view->url(), server.url());
}

TEST_F(WebPage, AsksInItsOwnWordsWithinThePhone) {
    const QString words = "支付 \"Tea & Talk\"?\n<b>" + QString("很").repeated(200);
    support::ScriptedServer server;
    server.answer(NoIcon + R"(<meta charset=utf-8><script>
        const words = '支付 "Tea & Talk"?\n<b>' + '很'.repeat(200);
        alert(words);
        document.title = confirm(words) && prompt(words, '"&"') === '"&"'</script>)",
                  "text/html");
    const auto view = open(server.url());
    QStringList asked;
    int width = 0;
    QTimer user;
    QObject::connect(&user, &QTimer::timeout, [&] {
        QWidget* question = QApplication::activeModalWidget();
        if (!question)
            return;
        for (const auto* label : question->findChildren<QLabel*>()) {
            if (label->text().isEmpty())
                continue;
            EXPECT_EQ(label->textFormat(), Qt::PlainText);
            EXPECT_GE(label->width(), label->minimumSizeHint().width());
            asked << label->text();
        }
        width = question->width();
        QTest::keyClick(question, Qt::Key_Return);
    });
    user.start();
    EXPECT_TRUE(runUntil([&] { return view->title() == "true"; }));
    // The label of a field shows "&&" as an "&".
    EXPECT_EQ(asked, QStringList({words, words, QString(words).replace("&", "&&")}));
    // The prompt's. Qt fits the others to the screen, which is larger here.
    EXPECT_LE(width, view->width());
}

TEST_F(WebPage, CanBeLeftWhileItAsks) {
    support::ScriptedServer server;
    server.answer("<script>confirm('?')</script>", "text/html");
    auto view = open(server.url());
    // The question runs an event loop of its own.
    QTimer user;
    QObject::connect(&user, &QTimer::timeout, [&] {
        if (QApplication::activeModalWidget())
            view.reset();
    });
    user.start();
    EXPECT_TRUE(runUntil([&] { return !view; }));
}

TEST_F(WebPage, CannotLockTheAppWithQuestionsButIsHeardAgainAfterAQuietSecond) {
    support::ScriptedServer server;
    server.answer(NoIcon + "<script>for (let i = 0; i < 200; ++i) alert(i);"
                           "setTimeout(() => document.title = confirm('pay 99 yuan?'), 1100)</script>",
                  "text/html");
    QElapsedTimer time;
    time.start();
    const auto view = open(server.url());
    QStringList asked;
    QTimer user;
    QObject::connect(&user, &QTimer::timeout, [&] {
        if (auto* question = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())) {
            asked << question->text();
            question->button(QMessageBox::Ok)->click();
        }
    });
    user.start();
    EXPECT_TRUE(runUntil([&] { return view->title() == "true"; }));
    EXPECT_EQ(asked.takeLast(), "pay 99 yuan?");
    EXPECT_GE(asked.size(), 10);
    // On a busy machine a second may pass between two of them.
    EXPECT_LE(asked.size(), 10 * (1 + time.elapsed() / 1000));

    // Another screen lies over the page.
    view->hide();
    asked.clear();
    QVariant answer;
    view->page()->runJavaScript("confirm('?')", [&](const QVariant& given) { answer = given; });
    EXPECT_TRUE(runUntil([&] { return answer.isValid(); }));
    EXPECT_EQ(answer, false);
    EXPECT_TRUE(asked.empty());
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
        QObject::connect(view.get(), &QWebEngineView::loadFinished, [&](bool hasSucceeded) { isShown = hasSucceeded; });
        EXPECT_TRUE(runUntil([&] { return isShown.has_value(); }));
        EXPECT_EQ(isShown, test.isShown);
    }
}

} // namespace
} // namespace mirovo
