#include "app/base/HttpTransfer.h"

#include "app/base/Urls.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QLoggingCategory>
#include <QMetaEnum>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QPointer>

namespace mirovo::http {

namespace {

Q_LOGGING_CATEGORY(log, "mirovo.http", QtInfoMsg)

int inFlight = 0;

QNetworkAccessManager& network() {
    static QPointer<QNetworkAccessManager> manager;
    if (!manager)
        manager = new QNetworkAccessManager(QCoreApplication::instance());
    return *manager;
}

UrlError codeOf(QNetworkReply::NetworkError error) {
    switch (error) {
    case QNetworkReply::TimeoutError:
    case QNetworkReply::OperationCanceledError: // How Qt reports the transfer time-out.
        return UrlError::TimedOut;
    case QNetworkReply::ProtocolUnknownError:
    case QNetworkReply::InsecureRedirectError:
        return UrlError::UnsupportedUrl;
    case QNetworkReply::ConnectionRefusedError:
    case QNetworkReply::HostNotFoundError:
        return UrlError::CannotConnect;
    case QNetworkReply::RemoteHostClosedError:
        return UrlError::Lost;
    default:
        return UrlError::Unknown;
    }
}

int statusOf(const QNetworkReply& reply) {
    return reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
}

Result<Reply> outcomeOf(QNetworkReply& reply) {
    const int status = statusOf(reply);
    if (reply.error() != QNetworkReply::NoError && status < 400) {
        // Not Qt's own text, which quotes the address with its token.
        const char* name = QMetaEnum::fromType<QNetworkReply::NetworkError>().valueToKey(reply.error());
        return Error::described(Error::urlDomain, qint64(codeOf(reply.error())), name);
    }
    if (status < 200 || status > 299)
        return Error::described(Error::responseDomain, qint64(ResponseError::BadStatus),
                                QString("HTTP status %1").arg(status));
    const QString type = QString::fromLatin1(reply.rawHeader("Content-Type")).section(';', 0, 0).trimmed().toLower();
    return Reply{status, type, reply.readAll()};
}

QNetworkReply* send(const Request& request) {
    // Qt's default policy follows redirects to http and https only, and none from https down to http.
    QNetworkRequest outgoing(request.url);
    outgoing.setTransferTimeout(int(request.timeout.count()));
    if (request.method == "GET")
        return network().get(outgoing);
    outgoing.setHeader(QNetworkRequest::ContentTypeHeader, request.contentType);
    return network().post(outgoing, request.body);
}

void start(const Request& request, const Sink<Reply>& sink) {
    const QByteArray address = maskedUrl(request.url).toUtf8();
    qCInfo(log, "%s '%s'", request.method.constData(), address.constData());
    QElapsedTimer elapsed;
    elapsed.start();

    const QPointer<QNetworkReply> reply = send(request);
    QObject::connect(reply, &QNetworkReply::finished, reply, [reply, sink, address, elapsed] {
        if (sink.isClosed())
            return;
        const Result<Reply> outcome = outcomeOf(*reply);
        const double seconds = double(elapsed.elapsed()) / 1000;
        if (outcome) {
            qCInfo(log, "%d '%s' [%.3f s]", outcome->status, address.constData(), seconds);
            return sink.succeed(*outcome);
        }
        qCWarning(log, "[Error] %d '%s' [%.3f s]: %s", statusOf(*reply), address.constData(), seconds,
                  qUtf8Printable(outcome.error().description()));
        sink.fail(outcome.error());
    });
    if (request.onProgress) {
        QObject::connect(reply, &QNetworkReply::readyRead, reply,
                         [reply, report = request.onProgress] { report(reply->peek(reply->bytesAvailable())); });
    }
    ++inFlight;
    sink.onDispose([reply] {
        --inFlight;
        if (!reply)
            return;
        reply->deleteLater();
        if (!reply->isFinished())
            reply->abort();
    });
}

} // namespace

Signal<Reply> transfer(Request request) {
    if (!isWebUrl(request.url))
        return Signal<Reply>::fail(Error::described(Error::urlDomain, qint64(UrlError::UnsupportedUrl),
                                                    "Not an http or https address: " + maskedUrl(request.url)));
    return Signal<Reply>([request = std::move(request)](const Sink<Reply>& sink) { start(request, sink); });
}

} // namespace mirovo::http

int mirovo::requestsInFlight() {
    return http::inFlight;
}
