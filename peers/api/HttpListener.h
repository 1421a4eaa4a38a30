#pragma once

#include "peers/api/Reply.h"
#include "peers/api/Request.h"
#include "peers/api/store/Records.h"

#include <functional>
#include <memory>
#include <thread>

namespace peers {

/// HTTP on a loopback port. Each connection carries one request and has a thread of its own, so a handler may wait
/// for as long as it likes without keeping others out.
class HttpListener {
public:
    struct Outcome {
        Reply reply;
        Time date = 0;    ///< When it was answered.
        bool cut = false; ///< Close the connection halfway through the body.
    };
    using Handler = std::function<Outcome(const Request&)>;

    /// Takes the port, or a free one for 0; throws `std::runtime_error` when it cannot.
    explicit HttpListener(int port);
    ~HttpListener();

    QString baseUrl() const;
    void start(const Handler& handler);
    /// Closes every connection and returns when no handler runs any more.
    void stop();

private:
    class Server;
    std::unique_ptr<Server> _server;
    int _port;
    std::thread _thread;
};

} // namespace peers
