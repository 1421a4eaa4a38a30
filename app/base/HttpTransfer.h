#pragma once

#include "app/base/HttpClient.h"

namespace mirovo::http {

// One request over the network, below what HttpClient makes of it.

struct Request {
    QByteArray method;
    QUrl url;
    std::chrono::milliseconds timeout;
    QByteArray contentType = {};
    QByteArray body = {};
    /// Gets all that has come of the answer, each time that more has.
    std::function<void(const QByteArray&)> onProgress = {};
    /// Pictures have connections of their own.
    bool isPicture = false;
};

struct Reply {
    int status;
    /// In lower case, without its parameters.
    QString contentType;
    QByteArray body;
    /// When the server has answered, by its own clock. Invalid when it doesn't say.
    QDateTime date;
};

/// Delivers a reply with a status from 200 to 299, after redirects; anything else is an error, and so is an answer of
/// more than 64 MB. A change of network makes the request begin anew, unless that could carry a form out twice.
Signal<Reply> transfer(Request request);

} // namespace mirovo::http
