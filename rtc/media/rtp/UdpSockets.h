#pragma once

#include "rtc/media/rtp/ImpairedLink.h"

#include <array>
#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <thread>

namespace qivmme::rtp {

/// A channel's own pair of IPv4 sockets, with the thread that reads them. Any thread may send.
class UdpSockets {
public:
    enum Which { Rtp, Rtcp };
    /// Runs on the sockets' thread, and never after the destructor.
    using Listener = std::function<void(rtc::ByteSpan datagram, const PacketSource& source)>;

    /// An empty address means all; a port of 0 any that is free. With two equal ports there is one socket for both.
    /// Null when they can't be bound.
    static std::unique_ptr<UdpSockets> open(const std::string& ip, uint16_t rtpPort, uint16_t rtcpPort,
                                            Listener listener);
    ~UdpSockets();

    static bool isAddress(const std::string& ip);
    uint16_t port(Which socket) const;
    bool setDscp(int dscp);
    void setLimits(const LinkLimits& limits);
    /// True too for a datagram that the limits lose.
    bool send(Which socket, rtc::ByteSpan datagram, const PacketSource& to);

private:
    struct Delayed {
        Which socket;
        rtc::Bytes datagram;
        PacketSource to;
    };

    explicit UdpSockets(Listener listener);
    void run();
    void receive(int socket);
    bool sendNow(Which socket, rtc::ByteSpan datagram, const PacketSource& to);
    /// Gives the milliseconds until the next one is due, or -1.
    int sendDue();

    const Listener _listener;
    std::array<int, 2> _sockets{-1, -1};
    const int _wakeUp;
    std::atomic<bool> _closing = false;

    std::mutex _mutex;
    std::optional<ImpairedLink> _link;
    std::multimap<int64_t, Delayed> _delayed;
    std::thread _thread;
};

} // namespace qivmme::rtp
