#pragma once

#include "Common/Connection.h"

#include <atomic>
#include <deque>
#include <mutex>

namespace peers {

/// One of a client's two connections to the media services, with what a test does to the datagrams on it. It stays
/// the same object when the client reconnects. Any thread may use it.
class MediaLeg final : public Common::DataReceiver {
public:
    /// A connection that it had before is released.
    void attach(const Common::Handle<Common::Connection>& connection, const Common::Handle<DataReceiver>& receiver);
    /// Lets go of the connection and the receiver, and gives the connection.
    Common::Handle<Common::Connection> detach();
    Common::Handle<Common::Connection> connection() const { return _connection; }

    void sendData(const Common::Stream& packet) { carry(Direction::ToClient, packet); }
    /// Passes on the delayed datagrams that are due.
    void schedule();

    /// Both act in both directions, and leave calls alone.
    void setDead(bool dead) { _dead = dead; }
    void setDelay(int ms) { _delayMs = ms; }
    /// Ends the connection, as a server that restarts does.
    void drop();

private:
    enum class Direction { ToClient, FromClient };

    struct Delayed {
        unsigned dueTicks;
        Direction direction;
        Common::Stream packet;
    };

    using DataReceiver::onRecvData;
    void onRecvData(const Common::Handle<Common::Connection>&, const Common::Stream& packet) override {
        carry(Direction::FromClient, packet);
    }
    void carry(Direction direction, const Common::Stream& packet);
    void deliver(Direction direction, const Common::Stream& packet);

    Common::Handle<Common::Connection> _connection;
    Common::Handle<DataReceiver> _receiver;
    std::atomic<bool> _dead = false;
    std::atomic<int> _delayMs = 0;

    std::mutex _delayedMutex;
    std::deque<Delayed> _delayed;
};

} // namespace peers
