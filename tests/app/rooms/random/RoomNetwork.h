#pragma once

#include "app/base/MainQueue.h"
#include "app/rooms/model/RoomMessage.h"
#include "peers/roomsocket/RoomRelay.h"
#include "rtc/src/util/JsonFramer.h"

#include <QTcpServer>
#include <QTcpSocket>

#include <deque>

namespace mirovo {

/// The room socket's server behind networks as phones have them: messages come late or twice, connections drop, and the
/// server may hear of that only later. It serves on the main loop, so a test decides what happens before what.
class RoomNetwork {
public:
    enum class Reach {
        Good,
        Late, ///< What the phone sends and gets waits until this ends.
        None, ///< Its connections end as soon as they log in.
    };

    /// Hears what each phone says at that moment, and to whom; empty for all.
    using Listener = std::function<void(const QString& from, const QString& to, RoomAction word)>;

    /// The app's settings lead here from now on.
    explicit RoomNetwork(Listener listener);
    ~RoomNetwork();

    /// For the phones of that user.
    void setReach(const QString& userId, Reach reach);
    /// From now on that user gets everything twice, or no more.
    void setTwofold(const QString& userId, bool isTwofold) { _users[userId].isTwofold = isTwofold; }
    /// Ends the user's connections. The others learn of it after `delay`, as when a phone has vanished.
    void drop(const QString& userId, MainQueue::Duration delay);

private:
    struct User {
        Reach reach = Reach::Good;
        bool isTwofold = false;
    };
    struct Link {
        QTcpSocket* socket;
        rtc::JsonFramer framer{};
        QString userId{};
        std::deque<rtc::Json> sent{};
        /// The server's name for it.
        std::string id{};
        QByteArray underWay{};
    };
    using Connection = peers::RoomRelay::Connection;

    void accept();
    void read(Connection connection);
    void receive(Connection connection, const rtc::Json& object);
    void listen(const QString& from, const rtc::Json& object) const;
    void deliver(const std::vector<peers::RoomRelay::Delivery>& deliveries);
    void close(Connection connection, MainQueue::Duration delay = {});

    const Listener _listener;
    QTcpServer _server;
    peers::RoomRelay _relay;
    Connection _lastConnection = 0;
    std::map<Connection, Link> _links;
    std::map<QString, User> _users;
    DisposeBag _bag;
};

} // namespace mirovo
