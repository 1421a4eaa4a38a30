#pragma once

#include "rtc/src/dravel/Dravel.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <map>
#include <mutex>
#include <netinet/in.h>
#include <optional>

namespace dravel {

/// An actor's UDP socket to the hub, which relays datagrams between actors. On the wire an actor is a 32-bit id that
/// the hub assigns and announces; until we know an id we address the actor by its name.
///
/// Any thread may call `send`; all the rest is for the network thread.
class HubLink {
public:
    struct Datagram {
        std::string from;
        std::string data;
    };

    HubLink() = default;
    ~HubLink();
    HubLink(const HubLink&) = delete;
    HubLink& operator=(const HubLink&) = delete;

    /// Throws StepFailed.
    void open(const sockaddr_in& hub, const std::string& ownName);
    int descriptor() const { return _socket; }

    /// Sends the registration, and waits half a second for the answer. True when it has come.
    bool tryToRegister();
    /// Reads one packet, if there is one, and gives it if it is a datagram from an actor whose name is known.
    std::optional<Datagram> receive();
    void keepAlive();

    /// Gives Sent or Refused.
    int send(std::string_view destination, rtc::ByteSpan data);

private:
    rtc::Bytes readPacket() const;
    void sendPacket(rtc::ByteSpan packet) const;

    int _socket = -1;
    std::string _ownName;

    std::mutex _mutex;
    /// Set once the hub has answered.
    std::optional<uint32_t> _ownId;
    std::map<uint32_t, std::string> _names;
    std::map<std::string, uint32_t, std::less<>> _ids;
    rtc::Stopwatch _sinceSent;
};

} // namespace dravel
