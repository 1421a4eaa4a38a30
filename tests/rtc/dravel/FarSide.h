// The sockets with which a test plays a peer's server, or an actor's lobby and hub.
#pragma once

#include "rtc/src/dravel/Socket.h"
#include "tests/support/Eventually.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <zmq.h>

namespace support {

/// A ZeroMQ socket of the far side, on a free port.
struct Listener : dravel::Socket {
    Listener(const dravel::Context& context, int type) : Socket(context, type) {
        set(ZMQ_LINGER, 0);
        bind("tcp://127.0.0.1:*");
        char text[64];
        size_t size = sizeof text;
        zmq_getsockopt(handle(), ZMQ_LAST_ENDPOINT, text, &size);
        address = text;
    }

    dravel::Frames next() {
        std::optional<dravel::Frames> frames;
        EXPECT_TRUE(eventually([&] { return (frames = receive()).has_value(); }));
        return frames.value_or(dravel::Frames());
    }
    std::string withoutHost() const { return "tcp://*" + address.substr(address.rfind(':')); }

    std::string address;
};

/// The UDP socket of a hub with one actor, on a free port.
struct Hub {
    Hub() {
        sockaddr_in own{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
        socklen_t size = sizeof own;
        EXPECT_EQ(bind(descriptor, reinterpret_cast<sockaddr*>(&own), size), 0);
        getsockname(descriptor, reinterpret_cast<sockaddr*>(&own), &size);
        address = "udp://*:" + std::to_string(ntohs(own.sin_port));
    }
    ~Hub() { close(descriptor); }

    /// Passes over the repeats of a registration that has been seen.
    std::string next() {
        std::string packet;
        EXPECT_TRUE(eventually([&] {
            char buffer[4000];
            socklen_t size = sizeof actor;
            const ssize_t length = recvfrom(descriptor, buffer, sizeof buffer, 0, &actor, &size);
            packet.assign(buffer, std::max<ssize_t>(length, 0));
            return length > 0 && packet != registration;
        }));
        return packet;
    }
    /// Passes over those that begin otherwise.
    std::string nextThatBegins(std::string_view head) {
        std::string packet = next();
        while (!packet.empty() && !packet.starts_with(head))
            packet = next();
        return packet;
    }
    void send(std::string_view packet) const {
        sendto(descriptor, packet.data(), packet.size(), 0, &actor, sizeof actor);
    }

    const int descriptor = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK, 0);
    std::string address;
    std::string registration;
    sockaddr actor{};
};

} // namespace support
