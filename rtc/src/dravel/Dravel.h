#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <functional>
#include <memory>
#include <string>

// The room client's own transport, over ZeroMQ, for a host that gives it an address in place of send callbacks. It
// carries reliable messages (signalling) and datagrams (media) to destinations that have names. It logs to the system
// log.
namespace dravel {

/// The results of sending.
inline constexpr int Sent = 0;
/// The network thread is not running yet; the message waits for it.
inline constexpr int Waiting = 1;
inline constexpr int Dead = -1;
inline constexpr int Refused = -2;
inline constexpr int Failed = -3;

inline constexpr int MaxThreads = 128;

/// Runs on one of the receive threads, so several may run at once. It must not destroy the transport.
using Callback = std::function<void(const std::string& from, rtc::ByteSpan data)>;

struct Callbacks {
    Callback onMessage{};
    Callback onDatagram{};
    /// Only an actor has publications; `from` is their topic.
    Callback onPublication{};
};

/// A peer or an actor. Any thread may use it. No callback runs once it has been destroyed.
class dravel_t {
public:
    virtual ~dravel_t() = default;

    /// Empty data is refused, and so is a datagram without a destination.
    int send(bool reliable, std::string_view destination, rtc::ByteSpan data) {
        return data.empty() || (!reliable && destination.empty()) ? Refused : transmit(reliable, destination, data);
    }

    /// A peer refuses these three.
    virtual int subscribe(std::string_view /*topic*/) { return Refused; }
    virtual int unsubscribe(std::string_view /*topic*/) { return Refused; }
    virtual int publish(std::string_view /*topic*/, rtc::ByteSpan /*data*/) { return Refused; }

private:
    virtual int transmit(bool reliable, std::string_view destination, rtc::ByteSpan data) = 0;
};

/// A peer sends both kinds over one connection to a server. Null without an identity, a usable address, a message
/// callback or a thread.
std::unique_ptr<dravel_t> dravel_new_peer(const std::string& identity, const std::string& address, int threads,
                                          Callbacks callbacks);

/// An actor joins a lobby, which gives it its id and relays its messages and publications. With a datagram callback it
/// also registers with the lobby's UDP hub, and reports that by an empty datagram from its own id. It doesn't wait for
/// either. `identity` may be empty; `location` begins with "/". Null when an argument is invalid, or without a
/// thread.
std::unique_ptr<dravel_t> dravel_new_actor(const std::string& identity, const std::string& lobbyAddress,
                                           const std::string& location, int threads, Callbacks callbacks);

} // namespace dravel
