#include "peers/api/HttpListener.h"

#include "rtc/src/toolbox/Threads.h"

#include <QDateTime>
#include <QLocale>
#include <httplib.h>

#include <future>
#include <list>
#include <mutex>
#include <set>

namespace peers {
namespace {

constexpr const char* Loopback = "127.0.0.1";
constexpr size_t LargestBody = 32 << 20;
constexpr time_t PatienceSeconds = 60;

class ThreadPerTask : public httplib::TaskQueue {
public:
    /// A bool in newer versions, and nothing in older ones.
    using Enqueued = decltype(std::declval<httplib::TaskQueue&>().enqueue({}));

    Enqueued enqueue(std::function<void()> task) override {
        _running.remove_if(
            [](const auto& one) { return one.wait_for(std::chrono::seconds(0)) == std::future_status::ready; });
        // When the system has no thread for it, it runs here, and the next ones wait.
        if (auto started = rtc::unlessOutOfThreads([&] { return std::async(std::launch::async, task); });
            started.valid())
            _running.push_back(std::move(started));
        else
            task();
        return Enqueued(true);
    }

    void shutdown() override { _running.clear(); }

private:
    std::list<std::future<void>> _running;
};

QMap<QString, QString> decodeForm(QByteArray text) {
    const auto decode = [](const QByteArray& part) { return QString::fromUtf8(QByteArray::fromPercentEncoding(part)); };
    QMap<QString, QString> fields;
    for (const QByteArray& pair : text.replace('+', ' ').split('&')) {
        if (pair.isEmpty())
            continue;
        const qsizetype equals = pair.contains('=') ? pair.indexOf('=') : pair.size();
        fields.insert(decode(pair.left(equals)), decode(pair.mid(equals + 1)));
    }
    return fields;
}

Request readHead(const httplib::Request& http) {
    Request request;
    request.method = QString::fromStdString(http.method);
    request.path = QString::fromStdString(http.path).mid(1);
    request.target = QString::fromStdString(http.target).mid(1);
    request.query = decodeForm(request.target.section('?', 1).toUtf8());
    return request;
}

bool readForm(const httplib::ContentReader& read, Request& request) {
    QByteArray body;
    const bool whole = read([&](const char* data, size_t size) {
        body.append(data, qsizetype(size));
        return true;
    });
    request.form = decodeForm(body);
    return whole;
}

bool readParts(const httplib::ContentReader& read, Request& request) {
    std::vector<UploadedFile> parts;
    const bool whole = read(
        [&](const httplib::MultipartFormData& part) {
            parts.push_back({QString::fromStdString(part.name),
                             QString::fromStdString(part.filename),
                             QString::fromStdString(part.content_type),
                             {}});
            return true;
        },
        [&](const char* data, size_t size) {
            parts.back().data.append(data, qsizetype(size));
            return true;
        });
    for (const UploadedFile& part : parts) {
        if (part.fileName.isEmpty())
            request.form.insert(part.field, QString::fromUtf8(part.data));
        else
            request.files.push_back(part);
    }
    return whole;
}

std::string httpDate(Time time) {
    const QDateTime date = QDateTime::fromSecsSinceEpoch(time).toUTC();
    return QLocale::c().toString(date, "ddd, dd MMM yyyy HH:mm:ss 'GMT'").toStdString();
}

void write(const HttpListener::Outcome& outcome, httplib::Response& http) {
    const Reply& reply = outcome.reply;
    http.status = reply.status;
    http.set_header("Date", httpDate(outcome.date));
    if (!reply.location.isEmpty())
        http.set_header("Location", reply.location.toStdString());
    if (!outcome.cut)
        return http.set_content(reply.body.toStdString(), reply.type.toStdString());
    // Not before the first byte: clients take that for a stale connection and silently send the request again.
    http.set_content_provider(size_t(reply.body.size()), reply.type.toStdString(),
                              [body = reply.body](size_t, size_t size, httplib::DataSink& sink) {
                                  sink.write(body.constData(), size / 2);
                                  return false;
                              });
}

} // namespace

/// Keeps track of its connections, because the library's own `stop` waits for silent clients to time out.
class HttpListener::Server : public httplib::Server {
public:
    Server() {
        new_task_queue = [] { return new ThreadPerTask; };
        set_payload_max_length(LargestBody);
        set_tcp_nodelay(true);
        // In place of the default, SO_REUSEPORT, with which two servers would share a port unawares.
        set_socket_options([](socket_t socket) {
            const int yes = 1;
            ::setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
        });
    }

    int bind(int port) {
        if (port == 0)
            port = bind_to_any_port(Loopback);
        else if (!bind_to_port(Loopback, port))
            port = -1;
        // The library's backlog of five is less than one screen asks for at once.
        if (port < 0 || ::listen(svr_sock_, SOMAXCONN) != 0)
            throw std::runtime_error("the API server cannot listen on its port");
        return port;
    }

    void closeConnections() {
        const std::lock_guard lock(_mutex);
        _closed = true;
        for (const socket_t socket : _open)
            ::shutdown(socket, SHUT_RDWR);
    }

private:
    bool process_and_close_socket(socket_t socket) override {
        const auto serve = [this](auto& stream) {
            bool closed = false;
            // Compressing would cost more time than loopback can ever give back.
            const auto setUp = [](httplib::Request& request) { request.headers.erase("Accept-Encoding"); };
            if constexpr (requires { this->process_request(stream, true, closed, setUp); })
                return this->process_request(stream, true, closed, setUp);
            else // newer versions also want the addresses of both ends
                return this->process_request(stream, Loopback, 0, Loopback, 0, true, closed, setUp);
        };
        const bool served = admit(socket) && httplib::detail::process_client_socket(socket, PatienceSeconds, 0,
                                                                                    PatienceSeconds, 0, serve);
        const std::lock_guard lock(_mutex);
        _open.erase(socket);
        ::close(socket);
        return served;
    }

    bool admit(socket_t socket) {
        const std::lock_guard lock(_mutex);
        _open.insert(socket);
        return !_closed;
    }

    std::mutex _mutex;
    std::set<socket_t> _open;
    bool _closed = false;
};

HttpListener::HttpListener(int port) : _server(std::make_unique<Server>()), _port(_server->bind(port)) {}

HttpListener::~HttpListener() {
    stop();
}

QString HttpListener::baseUrl() const {
    return QString("http://%1:%2/").arg(Loopback).arg(_port);
}

void HttpListener::start(const Handler& handler) {
    _server->Get(".*", [handler](const httplib::Request& http, httplib::Response& response) {
        write(handler(readHead(http)), response);
    });
    _server->Post(
        ".*", [handler](const httplib::Request& http, httplib::Response& response, const httplib::ContentReader& read) {
            Request request = readHead(http);
            if (http.is_multipart_form_data() ? readParts(read, request) : readForm(read, request))
                write(handler(request), response);
            else
                response.status = 400;
        });
    _thread = std::thread([this] { _server->listen_after_bind(); });
    // A stop that comes before the loop runs would be lost.
    while (!_server->is_running())
        std::this_thread::yield();
}

void HttpListener::stop() {
    if (!_thread.joinable())
        return;
    _server->closeConnections();
    _server->stop();
    _thread.join();
}

} // namespace peers
