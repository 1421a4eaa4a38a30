#include "rtc/src/client/rtmp/RtmpSender.h"

#include <gmock/gmock.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

namespace vyx {
namespace {

constexpr size_t HandshakeSize = 1536;

TEST(RtmpSender, APushThatIsStoppedWhileItConnectsIsNotPublished) {
    const int listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
    socklen_t size = sizeof address;
    ASSERT_EQ(bind(listener, reinterpret_cast<sockaddr*>(&address), size), 0);
    ASSERT_EQ(listen(listener, 1), 0);
    getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);

    std::optional<RtmpSender> sender(
        std::in_place, "rtmp://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/live/key", PushMetadata());
    const int connection = accept(listener, nullptr, nullptr);
    std::string greeting(1 + HandshakeSize, 0);
    ASSERT_EQ(recv(connection, greeting.data(), greeting.size(), MSG_WAITALL), ssize_t(greeting.size()));
    sender.reset();

    // The server's half of the handshake, and its consent to the connection.
    using namespace std::string_literals;
    const std::string consent = "\x02\0\x07_result\0\x3F\xF0\0\0\0\0\0\0\x05\x05"s;
    const std::string answer =
        greeting + greeting.substr(1) + "\x03\0\0\0\0\0"s + char(consent.size()) + "\x14\0\0\0\0"s + consent;
    ASSERT_EQ(send(connection, answer.data(), answer.size(), MSG_NOSIGNAL), ssize_t(answer.size()));

    std::string received;
    char buffer[4096];
    for (ssize_t count; (count = recv(connection, buffer, sizeof buffer, 0)) > 0;)
        received.append(buffer, count);
    EXPECT_THAT(received, testing::HasSubstr("connect"));
    EXPECT_THAT(received, testing::Not(testing::HasSubstr("createStream")));
    close(connection);
    close(listener);
}

} // namespace
} // namespace vyx
