#pragma once

#include "tests/support/Eventually.h"

#include <gtest/gtest.h>
#include <httplib.h>
#include <thread>

namespace support {

/// Has a server listen on a free port for as long as this lives.
class LoopbackServer {
public:
    explicit LoopbackServer(httplib::Server& server)
        : _server(server), _port(server.bind_to_any_port("127.0.0.1")), _thread([&] { server.listen_after_bind(); }) {
        EXPECT_TRUE(eventually([&] { return server.is_running(); }));
    }
    ~LoopbackServer() { _server.stop(); }

    int port() const { return _port; }
    std::string url(const std::string& scheme = "http") const {
        return scheme + "://127.0.0.1:" + std::to_string(_port);
    }

private:
    httplib::Server& _server;
    const int _port;
    std::jthread _thread;
};

} // namespace support
