#pragma once

#include <QUrl>
#include <QWidget>

/// All that the plugin "mirovo-web" offers: a new view, the caller's, that loads `url`. The browser engine behind it is
/// far larger than the app, which therefore loads it only when a page is opened.
extern "C" QWidget* mirovoMakeWebView(const QUrl& url);
