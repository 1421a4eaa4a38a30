#include "rtc/src/client/rtmp/RtmpSender.h"

#include "tests/support/NoThreads.h"

#include <gmock/gmock.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

namespace vyx {
namespace {

using namespace std::string_literals;

/// A server that takes one connection and answers by hand.
struct Server {
    Server() {
        socklen_t size = sizeof address;
        EXPECT_EQ(bind(listener, reinterpret_cast<sockaddr*>(&address), size), 0);
        EXPECT_EQ(listen(listener, 1), 0);
        getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
    }
    ~Server() {
        close(connection);
        close(listener);
    }

    std::string url() const { return "rtmp://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/live/key"; }

    void greet() {
        constexpr size_t HandshakeSize = 1536;
        connection = accept(listener, nullptr, nullptr);
        std::string greeting(1 + HandshakeSize, 0);
        ASSERT_EQ(recv(connection, greeting.data(), greeting.size(), MSG_WAITALL), ssize_t(greeting.size()));
        say(greeting + greeting.substr(1));
    }

    /// The result of the client's n-th command, which is a number.
    void consent(int command) {
        const char* const numbers[] = {"\x3F\xF0", "\x40\x00", "\x40\x08", "\x40\x10"};
        const auto number = [&](int n) { return "\0"s + std::string(numbers[n - 1], 2) + std::string(6, 0); };
        const std::string body = "\x02\0\x07_result"s + number(command) + "\x05" + number(1);
        say("\x03\0\0\0\0\0"s + char(body.size()) + "\x14\0\0\0\0"s + body);
    }

    void say(const std::string& bytes) const {
        ASSERT_EQ(send(connection, bytes.data(), bytes.size(), MSG_NOSIGNAL), ssize_t(bytes.size()));
    }

    /// Until the client has said that word, or has closed the connection.
    void hear(std::string_view word) {
        char buffer[4096];
        for (ssize_t count; heard.find(word) == heard.npos && (count = recv(connection, buffer, sizeof buffer, 0)) > 0;)
            heard.append(buffer, count);
    }

    sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
    const int listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    int connection = -1;
    std::string heard;
};

TEST(RtmpSender, APushThatIsStoppedBeforeTheServerConsentsIsNotPublished) {
    const struct {
        const char* last; ///< the command that is under way when the push is stopped
        int number;
        const char* next;
    } cases[] = {{"connect", 1, "createStream"}, {"createStream", 4, "publish"}, {"", 0, "publish"}};
    for (const auto& [last, number, next] : cases) {
        Server server;
        std::optional<RtmpSender> sender(std::in_place, server.url(), PushMetadata());
        server.greet();
        server.hear("connect");
        if (number != 1) {
            server.consent(1);
            server.hear("createStream");
        }
        if (number != 0)
            sender.reset();
        server.consent(number == 1 ? 1 : 4);
        server.hear(next);
        EXPECT_EQ(server.heard.find(next) == std::string::npos, number != 0) << last;
    }
}

TEST(RtmpSender, WithoutAThreadItIsLostAtOnceAndMayBeReplaced) {
    const support::NoThreads exhausted;
    EXPECT_EQ(RtmpSender("rtmp://127.0.0.1/live/key", {}).state(), RtmpSender::State::Lost);
}

} // namespace
} // namespace vyx
