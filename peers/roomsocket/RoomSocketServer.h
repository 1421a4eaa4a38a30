#pragma once

#include "peers/roomsocket/RoomRelay.h"
#include "rtc/src/util/JsonFramer.h"

#include <mutex>
#include <thread>

namespace peers {

/// The room socket's server on loopback: it groups TCP connections by the room that they log in to, and relays their
/// JSON objects. It serves from a thread of its own from construction to destruction; any thread may call it.
class RoomSocketServer {
public:
    struct Faults {
        /// New connections are closed at once.
        bool refusesConnections = false;
        /// Others get a client's messages, but it doesn't get them back.
        bool dropsEchoes = false;
        /// It gets them back only when this fault ends.
        bool holdsEchoes = false;
    };

    /// 0 takes a free port. Throws `std::runtime_error` when the port cannot be had.
    explicit RoomSocketServer(uint16_t port = 0);
    ~RoomSocketServer();

    uint16_t port() const { return _port; }
    /// The client names of all logins, in the order of connecting.
    std::vector<std::string> names() const;
    /// How many objects made no sense, or came before their connection's login.
    int droppedCount() const;
    /// Whether anything is on its way to the server, or from it to a client.
    bool isBusy() const;

    // For tests; `name` is a client name.
    void misbehave(Faults faults);
    void disconnect(const std::string& name);
    /// Writes the bytes as they are.
    void inject(const std::string& name, std::string_view bytes);

private:
    struct Link {
        int socket = -1;
        rtc::JsonFramer framer{};
        std::string unsent{};
        std::string heldEchoes{};
    };

    void serve(const std::stop_token& stop);
    void accept();
    /// False when the connection has ended.
    bool read(RoomRelay::Connection connection, Link& link);
    static bool write(Link& link);
    void close(RoomRelay::Connection connection);
    void queue(const std::vector<RoomRelay::Delivery>& deliveries);
    void wake() const;

    int _listener = -1;
    int _alarm = -1;
    uint16_t _port = 0;
    mutable std::mutex _mutex;
    RoomRelay _relay;
    Faults _faults;
    std::map<RoomRelay::Connection, Link> _links;
    RoomRelay::Connection _lastConnection = 0;
    std::jthread _thread;
};

} // namespace peers
