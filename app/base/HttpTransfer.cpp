#include "app/base/HttpTransfer.h"

#include "app/base/HttpConnections.h"
#include "app/base/Urls.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QLoggingCategory>
#include <QMetaEnum>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QPointer>
#include <QSslError>

namespace mirovo::http {

namespace {

Q_LOGGING_CATEGORY(log, "mirovo.http", QtInfoMsg)

/// How long a form waits on for its answer after a change of network, which the connection may have outlived.
constexpr auto LastWait = 5s;

/// One network may just be giving way to the next. So what finds no name or no route there is sent again, at intervals.
constexpr auto RetryInterval = 1s;
constexpr auto RetryTime = 3s;

/// In bytes, decompressed. An answer without an end would fill the memory.
constexpr qint64 LongestAnswer = 64 << 20;
/// How much Qt keeps for us to read. It decompresses that in one go, and the text of a redirect must fit in.
constexpr qint64 ReadAhead = 256 << 10;

int inFlight = 0;

int statusOf(const QNetworkReply& reply) {
    return reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
}

/// A request's body that isn't sent again unasked. Qt repeats a request when the connection closes before any answer,
/// and the service may have booked or paid out by then.
class OneShotBody : public QIODevice {
public:
    explicit OneShotBody(QByteArray bytes) : _bytes(std::move(bytes)) { open(ReadOnly | Unbuffered); }

    qint64 size() const override { return _bytes.size(); }
    /// Its parent is the reply, which has the head of a redirect's answer only until the request goes on from there.
    bool reset() override {
        const auto* reply = qobject_cast<QNetworkReply*>(parent());
        return (pos() == 0 || (reply && reply->hasRawHeader("Location"))) && seek(0);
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

/// How much of the request's body has gone out. It is read once there is a connection, and its first bytes follow the
/// head, so a form of which this is 0 can't have been carried out. None for a request without a body.
std::optional<qint64> sentOf(const QNetworkReply& reply) {
    const auto* body = dynamic_cast<OneShotBody*>(reply.findChild<QIODevice*>());
    return body ? std::optional(body->pos()) : std::nullopt;
}

/// Whether it can begin anew without being carried out twice.
bool isRepeatable(const QNetworkReply& reply) {
    const auto sent = sentOf(reply);
    return !sent || (*sent == 0 && statusOf(reply) == 0);
}

bool hasFoundNoWay(const QNetworkReply& reply) {
    // The second is all that Qt says when there is no route.
    return reply.error() == QNetworkReply::HostNotFoundError || reply.error() == QNetworkReply::UnknownNetworkError;
}

UrlError codeOf(const QNetworkReply& reply) {
    if (sentOf(reply) == 0)
        return UrlError::CannotConnect;
    switch (reply.error()) {
    case QNetworkReply::TimeoutError:
    case QNetworkReply::OperationCanceledError: // How Qt reports the transfer time-out.
        return UrlError::TimedOut;
    case QNetworkReply::RemoteHostClosedError:
    case QNetworkReply::ContentReSendError:
        return UrlError::Lost;
    default:
        return UrlError::Unknown;
    }
}

Result<Reply> outcomeOf(const QNetworkReply& reply, const QByteArray& answer) {
    const int status = statusOf(reply);
    if (reply.error() != QNetworkReply::NoError && status < 400) {
        // Not Qt's own text, which quotes the address with its token.
        const char* name = QMetaEnum::fromType<QNetworkReply::NetworkError>().valueToKey(reply.error());
        return Error::described(Error::urlDomain, qint64(codeOf(reply)), name);
    }
    if (status < 200 || status > 299) {
        Error error = Error::described(Error::responseDomain, qint64(ResponseError::BadStatus),
                                       QString("HTTP status %1").arg(status));
        // Most redirects follow a form that was carried out, and the status is then that of another page.
        if (!sentOf(reply) || reply.operation() == QNetworkAccessManager::PostOperation)
            error.userInfo[Error::statusKey] = status;
        return error;
    }
    const QString type = QString::fromLatin1(reply.rawHeader("Content-Type")).section(';', 0, 0).trimmed().toLower();
    const QString date = QString::fromLatin1(reply.rawHeader("Date")).replace("GMT", "+0000");
    return Reply{status, type, answer, QDateTime::fromString(date, Qt::RFC2822Date)};
}

/// One that has noted its error ends by itself, and complains when it is aborted before that.
void giveUp(QNetworkReply& reply) {
    if (reply.error() == QNetworkReply::NoError)
        reply.abort();
}

double secondsOf(const QElapsedTimer& timer) {
    return double(timer.elapsed()) / 1000;
}

/// One request to its outcome, in whichever network the phone is by then.
class Exchange : public QObject {
public:
    Exchange(Request request, Sink<Reply> sink)
        : QObject(QCoreApplication::instance()), _request(std::move(request)), _sink(std::move(sink)),
          _connections(Connections::to(_request.url.host())), _address(maskedUrl(_request.url).toUtf8()) {
        ++inFlight;
        begin();
        _changes = _connections->changes().listen([this](RouteWatch::Change change) { follow(change); });
    }
    ~Exchange() override {
        _isEnding = true;
        --inFlight;
        cancel();
    }
    /// Does nothing when the application's end deletes it already, which ends the signal too.
    void end() {
        if (!_isEnding)
            delete this;
    }

private:
    void begin();
    void send();
    void cancel();
    bool retry();
    std::chrono::milliseconds timeLeft() const { return _request.timeout - 1ms * _elapsed.elapsed(); }
    void receive();
    void finish();
    void fail(const Error& error);
    void explainRefusal(const QList<QSslError>& faults) const;
    void warnOfRedirect(const QUrl& target) const;
    void follow(RouteWatch::Change change);
    void awaitLastAnswer();

    bool _isEnding = false;
    const Request _request;
    const Sink<Reply> _sink;
    const std::shared_ptr<Connections> _connections;
    const QByteArray _address;
    Connections::Manager _manager;
    QPointer<QNetworkReply> _reply;
    QByteArray _answer;
    QElapsedTimer _elapsed;
    std::optional<MainQueue::Duration> _firstFailure;
    Disposable _endAfterError;
    Disposable _nextTry;
    Disposable _lookupLimit;
    Disposable _changes;
    Disposable _lastWait;
};

void Exchange::begin() {
    _elapsed.start();
    _firstFailure.reset();
    send();
}

void Exchange::send() {
    // This may find another change, and so send the request by itself.
    const Connections::Manager manager = _connections->manager(_request.isPicture);
    cancel();
    _manager = manager;
    qCInfo(log, "%s '%s'", _request.method.constData(), _address.constData());
    // Qt's default policy follows redirects to http and https only, and none from https down to http.
    QNetworkRequest outgoing(_request.url);
    outgoing.setTransferTimeout(int(std::max(timeLeft(), 1ms).count()));
    outgoing.setAttribute(QNetworkRequest::ConnectionCacheExpiryTimeoutSecondsAttribute,
                          int(Connections::IdleTime.count()));
    // HTTP/2 would put all requests on one connection, and they would all wait on it when it is dead.
    outgoing.setAttribute(QNetworkRequest::Http2AllowedAttribute, false);
    if (_request.method == "GET") {
        _reply = _manager->get(outgoing);
    } else {
        outgoing.setHeader(QNetworkRequest::ContentTypeHeader, _request.contentType);
        // An empty body is never read, so it couldn't refuse to be sent again. A lone separator is an empty form too.
        auto* body = new OneShotBody(_request.body.isEmpty() ? "&" : _request.body);
        _reply = _manager->post(outgoing, body);
        body->setParent(_reply);
    }
    _answer.clear();
    _reply->setReadBufferSize(ReadAhead);
    connect(_reply, &QNetworkReply::readyRead, this, &Exchange::receive);
    // Qt keeps the function while it runs, even if that ends this object.
    if (_request.onProgress)
        connect(_reply, &QNetworkReply::readyRead, this,
                [this, report = _request.onProgress] { report(QByteArray(_answer)); });
    connect(_reply, &QNetworkReply::finished, this, &Exchange::finish);
    // An answer that can't be decompressed isn't read to its end, and so never finishes by itself.
    connect(_reply, &QNetworkReply::errorOccurred, this,
            [this] { _endAfterError = MainQueue::after(0s, [this] { finish(); }); });
    if (_firstFailure) {
        // Without any network, the question for a name can go on for long.
        _lookupLimit = MainQueue::interval(RetryTime).takeUntil(addressesOf(_request.url.host())).listen([this] {
            giveUp(*_reply);
        });
    }
    // To the user, what is wrong with the service's settings looks like a bad network.
    connect(_reply, &QNetworkReply::sslErrors, this, &Exchange::explainRefusal);
    connect(_reply, &QNetworkReply::redirected, this, &Exchange::warnOfRedirect);
}

void Exchange::cancel() {
    _endAfterError.dispose();
    _nextTry.dispose();
    _lookupLimit.dispose();
    if (!_reply)
        return;
    _reply->disconnect(this);
    giveUp(*_reply);
    _reply->deleteLater();
}

/// May end with this object, as `finish` and `fail` do, since they end the signal.
void Exchange::receive() {
    QByteArray part;
    do {
        part = _reply->read(ReadAhead);
        _answer += part;
    } while (!part.isEmpty() && _answer.size() <= LongestAnswer);
    const qint64 announced = _reply->header(QNetworkRequest::ContentLengthHeader).toLongLong();
    if (std::max<qint64>(announced, _answer.size()) > LongestAnswer)
        return fail(Error::described(Error::urlDomain, qint64(UrlError::TooLong), "The answer is too long."));
}

void Exchange::finish() {
    _endAfterError.dispose();
    if (retry())
        return;
    // The connection may serve the next request.
    MainQueue::interval(Connections::IdleTime).first().start([connections = _connections] {});
    const Result<Reply> outcome = outcomeOf(*_reply, _answer);
    if (!outcome)
        return fail(outcome.error());
    qCInfo(log, "%d '%s' [%.3f s]", outcome->status, _address.constData(), secondsOf(_elapsed));
    _sink.succeed(*outcome);
}

/// Only what is sure not to have been carried out. The time-out of the whole request stays what it is.
bool Exchange::retry() {
    if (!hasFoundNoWay(*_reply) || !isRepeatable(*_reply) || timeLeft() <= RetryInterval)
        return false;
    if (!_firstFailure)
        _firstFailure = MainQueue::steadyNow();
    if (MainQueue::steadyNow() - *_firstFailure >= RetryTime)
        return false;
    _nextTry = MainQueue::after(RetryInterval, [this] { send(); });
    return true;
}

void Exchange::fail(const Error& error) {
    qCWarning(log, "[Error] %d '%s' [%.3f s]: %s", statusOf(*_reply), _address.constData(), secondsOf(_elapsed),
              qUtf8Printable(error.description()));
    _sink.fail(error);
}

void Exchange::explainRefusal(const QList<QSslError>& faults) const {
    for (const QSslError& fault : faults)
        qCWarning(log, "The certificate of %s is refused: %s", qUtf8Printable(_request.url.host()),
                  QMetaEnum::fromType<QSslError::SslError>().valueToKey(fault.error()));
}

/// Most redirects turn a form into a plain question.
void Exchange::warnOfRedirect(const QUrl& target) const {
    if (_request.method != "GET")
        qCWarning(log, "The form for '%s' is redirected to '%s', and may get lost: use the final address",
                  _address.constData(), qUtf8Printable(maskedUrl(target)));
}

/// What can't have been carried out, or may be twice, is sent anew.
void Exchange::follow(RouteWatch::Change change) {
    if (isRepeatable(*_reply))
        begin();
    else if (change == RouteWatch::Change::Moved)
        awaitLastAnswer();
}

/// The connection may have outlived the change, and does so as long as anything moves on it.
void Exchange::awaitLastAnswer() {
    const auto moved = [this] { return sentOf(*_reply).value_or(0) + _answer.size(); };
    _lastWait = MainQueue::every(LastWait, [this, moved, last = moved()]() mutable {
        if (const qint64 now = moved(); std::exchange(last, now) == now)
            giveUp(*_reply);
    });
}

} // namespace

Signal<Reply> transfer(Request request) {
    if (!isWebUrl(request.url))
        return Signal<Reply>::fail(Error::described(Error::urlDomain, qint64(UrlError::UnsupportedUrl),
                                                    "Not an http or https address: " + maskedUrl(request.url)));
    return Signal<Reply>([request = std::move(request)](const Sink<Reply>& sink) {
        const QPointer exchange = new Exchange(request, sink);
        sink.onDispose([exchange] {
            if (exchange)
                exchange->end();
        });
    });
}

} // namespace mirovo::http

int mirovo::requestsInFlight() {
    return http::inFlight;
}
