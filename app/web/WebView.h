#pragma once

#include <QDeadlineTimer>
#include <QPointer>
#include <QWebEngineView>

/// Shows one web page at a time. A window that it opens is loaded unseen, and takes its place once it has arrived. The
/// page before stays behind it: its script may still have to send the new window on its way, as to a payment, and it
/// comes back when that window closes itself.
class WebView : public QWebEngineView {
public:
    WebView();
    ~WebView() override;

    /// Runs `question`, which shows it and returns the user's answer. While another screen covers the view, the answer
    /// is "no" unseen, and also after ten questions in a row, until the pages have been quiet for a second: a script
    /// that asks without end would lock the app.
    bool ask(const std::function<bool()>& question);

private:
    QWebEnginePage* makePage();
    void present(QWebEnginePage* window);
    void showWhenLoaded(QWebEnginePage* window);
    void close(QWebEnginePage* window);

    /// Owns the pages. The engine's view would delete its own as soon as it shows another.
    QObject* const _pages;
    QPointer<QWebEnginePage> _previous;
    /// The window that is on its way. A newer one takes its place.
    QPointer<QWebEnginePage> _next;
    int _questionsInARow = 0;
    QDeadlineTimer _quietSecond;
};
