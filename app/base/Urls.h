#pragma once

#include <QUrl>

namespace mirovo {

/// Whether it is an http or https address. No other kind is followed when it comes from server data.
bool isWebUrl(const QUrl& url);

/// The UTF-8 bytes, each other than A-Z, a-z, 0-9, "-", ".", "_" and "~" as "%XX".
QString percentEncoded(const QString& text);

/// The address for a log: without credentials, and with "***" for the values of tokens and secrets in its query.
QString maskedUrl(const QUrl& url);

} // namespace mirovo
