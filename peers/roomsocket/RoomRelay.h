#pragma once

#include "rtc/src/util/Json.h"

#include <map>

namespace peers {

/// The rules of the room socket's server, without sockets or locks: who is in which room, and who gets what.
class RoomRelay {
public:
    /// Never used twice.
    using Connection = uint64_t;

    struct Delivery {
        Connection to;
        rtc::Json object;
        bool isEcho = false;
    };

    /// A say before the login, and whatever is neither a login nor a say, is dropped and counted.
    std::vector<Delivery> receive(Connection from, const rtc::Json& object);
    std::vector<Delivery> close(Connection connection);

    /// Empty before its login.
    std::string nameOf(Connection connection) const;
    int droppedCount() const { return _droppedCount; }

private:
    struct Client {
        std::string id;
        std::string name;
        std::string room;
    };

    std::vector<Delivery> login(Connection from, const rtc::Json& object);
    std::vector<Delivery> say(Connection from, const rtc::Json& object) const;
    /// To those in the sender's room whom `addressee` names, but not to the sender.
    void relay(Connection from, const std::string& addressee, const rtc::Json& object,
               std::vector<Delivery>& deliveries) const;

    std::map<Connection, Client> _clients;
    int _loginCount = 0;
    int _droppedCount = 0;
};

} // namespace peers
