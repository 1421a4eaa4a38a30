#include "app/base/HttpTransfer.h"

#include "app/base/Combine.h"
#include "app/base/MainQueue.h"
#include "app/base/Urls.h"
#include "rtc/src/toolbox/SourceAddress.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QHostInfo>
#include <QLoggingCategory>
#include <QMetaEnum>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QPointer>

namespace mirovo::http {

namespace {

Q_LOGGING_CATEGORY(log, "mirovo.http", QtInfoMsg)

/// A kept connection dies without notice when the phone's address changes, and the next request would wait on it until
/// its time-out. So one is kept only for requests that follow each other closely.
constexpr int IdleConnectionSeconds = 3;

constexpr auto RouteInterval = 1s;
/// How long a form waits on for its answer after a change of network, which the connection may have outlived.
constexpr auto LastWait = 5s;

int inFlight = 0;

/// Each manager opens six connections to a server at most; what comes later waits.
QNetworkAccessManager& network(const Request& request) {
    static QPointer<QNetworkAccessManager> calls;
    static QPointer<QNetworkAccessManager> pictures;
    QPointer<QNetworkAccessManager>& manager = request.isPicture ? pictures : calls;
    if (!manager)
        manager = new QNetworkAccessManager(QCoreApplication::instance());
    return *manager;
}

int statusOf(const QNetworkReply& reply) {
    return reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
}

/// A request's body that isn't sent again unasked. Qt repeats a request when the connection closes before any answer,
/// and the service may have booked or paid out by then.
class OneShotBody : public QIODevice {
public:
    explicit OneShotBody(QByteArray bytes) : _bytes(std::move(bytes)) { open(ReadOnly | Unbuffered); }

    qint64 size() const override { return _bytes.size(); }
    /// Its parent is the reply, which has a status once a redirect asks for the body again.
    bool reset() override {
        const auto* reply = qobject_cast<QNetworkReply*>(parent());
        return (pos() == 0 || (reply && statusOf(*reply) != 0)) && seek(0);
    }

private:
    qint64 readData(char* data, qint64 most) override {
        const qint64 count = std::min(most, size() - pos());
        std::copy_n(_bytes.constData() + pos(), count, data);
        return count;
    }
    qint64 writeData(const char*, qint64) override { return -1; }

    QByteArray _bytes;
};

UrlError codeOf(const QNetworkReply& reply) {
    // The body is read once there is a connection, and its first bytes follow the head.
    if (const auto* body = dynamic_cast<OneShotBody*>(reply.findChild<QIODevice*>()); body && body->pos() == 0)
        return UrlError::CannotConnect;
    switch (reply.error()) {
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
    case QNetworkReply::ContentReSendError:
        return UrlError::Lost;
    default:
        return UrlError::Unknown;
    }
}

Result<Reply> outcomeOf(QNetworkReply& reply) {
    const int status = statusOf(reply);
    if (reply.error() != QNetworkReply::NoError && status < 400) {
        // Not Qt's own text, which quotes the address with its token.
        const char* name = QMetaEnum::fromType<QNetworkReply::NetworkError>().valueToKey(reply.error());
        return Error::described(Error::urlDomain, qint64(codeOf(reply)), name);
    }
    if (status < 200 || status > 299)
        return Error::described(Error::responseDomain, qint64(ResponseError::BadStatus),
                                QString("HTTP status %1").arg(status));
    const QString type = QString::fromLatin1(reply.rawHeader("Content-Type")).section(';', 0, 0).trimmed().toLower();
    const QString date = QString::fromLatin1(reply.rawHeader("Date")).replace("GMT", "+0000");
    return Reply{status, type, reply.readAll(), QDateTime::fromString(date, Qt::RFC2822Date)};
}

QNetworkReply* send(const Request& request) {
    // Qt's default policy follows redirects to http and https only, and none from https down to http.
    QNetworkRequest outgoing(request.url);
    outgoing.setTransferTimeout(int(request.timeout.count()));
    outgoing.setAttribute(QNetworkRequest::ConnectionCacheExpiryTimeoutSecondsAttribute, IdleConnectionSeconds);
    // HTTP/2 would put all requests on one connection, and they would all wait on it when it is dead.
    outgoing.setAttribute(QNetworkRequest::Http2AllowedAttribute, false);
    if (request.method == "GET")
        return network(request).get(outgoing);
    outgoing.setHeader(QNetworkRequest::ContentTypeHeader, request.contentType);
    // An empty body is never read, so it couldn't refuse to be sent again. A lone separator is an empty form too.
    auto* body = new OneShotBody(request.body.isEmpty() ? "&" : request.body);
    QNetworkReply* reply = network(request).post(outgoing, body);
    body->setParent(reply);
    return reply;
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

/// Sends when packets to the server begin to leave from another address, as in another network. What is under way over
/// the old one mostly gets no answer, and Qt would wait for it until the time-out.
Signal<Unit> routeChanges(const QUrl& url) {
    return Signal<Unit>([host = url.host()](const Sink<Unit>& sink) {
        const auto watch = [sink](const QHostAddress& server) {
            const auto source = [server = server.toString().toStdString()] { return rtc::sourceAddressFor(server); };
            sink.keep(MainQueue::every(RouteInterval, [sink, source, last = source()]() mutable {
                const std::string now = source();
                if (!now.empty() && std::exchange(last, now) != now)
                    sink.send({});
            }));
        };
        // Of an address Qt would look up the name.
        if (const QHostAddress server(host); !server.isNull())
            return watch(server);
        QHostInfo::lookupHost(host, QCoreApplication::instance(), [watch](const QHostInfo& server) {
            if (!server.addresses().isEmpty())
                watch(server.addresses().constFirst());
        });
    });
}

} // namespace

Signal<Reply> transfer(Request request) {
    if (!isWebUrl(request.url))
        return Signal<Reply>::fail(Error::described(Error::urlDomain, qint64(UrlError::UnsupportedUrl),
                                                    "Not an http or https address: " + maskedUrl(request.url)));
    const Signal<Unit> changes = routeChanges(request.url);
    const bool mayRepeat = request.method == "GET";
    const Signal<Reply> once([request = std::move(request)](const Sink<Reply>& sink) { start(request, sink); });
    if (mayRepeat)
        return changes.startWith({}).switchMap([once] { return once; }).first();
    const auto giveUp = [] {
        return Signal<Reply>::fail(Error::described(Error::urlDomain, qint64(UrlError::TimedOut), "other network"));
    };
    const Signal<int> lastWait = changes.first().flatMap([] { return MainQueue::interval(LastWait); });
    return merge(once, lastWait.flatMap(giveUp)).first();
}

} // namespace mirovo::http

int mirovo::requestsInFlight() {
    return http::inFlight;
}
