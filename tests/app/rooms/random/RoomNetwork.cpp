#include "tests/app/rooms/random/RoomNetwork.h"

#include "app/base/Settings.h"

namespace mirovo {

RoomNetwork::RoomNetwork(Listener listener) : _listener(std::move(listener)) {
    QObject::connect(&_server, &QTcpServer::newConnection, [this] { accept(); });
    if (!_server.listen(QHostAddress::LocalHost))
        throw std::runtime_error("no port for the room socket");
    qputenv(Settings::environmentName(Settings::RoomHost), "127.0.0.1");
    qputenv(Settings::environmentName(Settings::RoomPort), QByteArray::number(_server.serverPort()));
}

RoomNetwork::~RoomNetwork() {
    for (const auto& [connection, link] : _links)
        link.socket->disconnect();
}

void RoomNetwork::accept() {
    while (QTcpSocket* const socket = _server.nextPendingConnection()) {
        const Connection connection = ++_lastConnection;
        _links[connection].socket = socket;
        socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
        QObject::connect(socket, &QTcpSocket::readyRead, [this, connection] { read(connection); });
        QObject::connect(socket, &QTcpSocket::disconnected, [this, connection] { close(connection); });
        read(connection);
    }
}

void RoomNetwork::read(Connection connection) {
    Link& link = _links.at(connection);
    for (const std::string& text : link.framer.feed(link.socket->readAll().toStdString())) {
        const rtc::Json object = rtc::Json::parse(text).value_or(rtc::Json());
        if (link.userId.isEmpty())
            link.userId = QString::fromStdString(object["client_name"].asString());
        const Reach reach = _users[link.userId].reach;
        if (reach == Reach::None)
            return close(connection);
        listen(link.userId, object);
        reach == Reach::Late ? link.sent.push_back(object) : receive(connection, object);
    }
}

void RoomNetwork::listen(const QString& from, const rtc::Json& object) const {
    const std::string addressee = object["to_client_id"].asString();
    const auto found = std::ranges::find_if(_links, [&](const auto& entry) { return addressee == entry.second.id; });
    if (object["type"].asString() == "say")
        _listener(from, found == _links.end() ? QString() : found->second.userId,
                  RoomAction(object["content"]["action"].asInt()));
}

void RoomNetwork::receive(Connection connection, const rtc::Json& object) {
    std::vector<peers::RoomRelay::Delivery> deliveries = _relay.receive(connection, object);
    // Nobody may rely on the order in which the server names those in the room. It may also number them.
    for (peers::RoomRelay::Delivery& delivery : deliveries) {
        if (const rtc::Json::Array clients = delivery.object["client_list"].items(); !clients.empty()) {
            rtc::Json numbered = rtc::Json::object();
            for (std::size_t i = 0; i < clients.size(); ++i)
                numbered.set(std::to_string(clients.size() - i), clients[i]);
            delivery.object.set("client_list", numbered);
            _links.at(connection).id = delivery.object["client_id"].asString();
        }
    }
    deliver(deliveries);
}

void RoomNetwork::deliver(const std::vector<peers::RoomRelay::Delivery>& deliveries) {
    for (const auto& [to, object, isEcho] : deliveries) {
        const auto found = _links.find(to);
        if (found == _links.end())
            continue;
        Link& link = found->second;
        const User& user = _users[link.userId];
        const QByteArray text = QByteArray::fromStdString(object.print() + "\r\n");
        const QByteArray bytes = user.isTwofold ? text + text : text;
        user.reach == Reach::Late ? void(link.underWay += bytes) : void(link.socket->write(bytes));
    }
}

void RoomNetwork::setReach(const QString& userId, Reach reach) {
    _users[userId].reach = reach;
    if (reach == Reach::None)
        drop(userId, {});
    if (reach != Reach::Good)
        return;
    for (auto& [connection, link] : _links) {
        if (link.userId != userId)
            continue;
        link.socket->write(std::exchange(link.underWay, {}));
        for (const rtc::Json& object : std::exchange(link.sent, {}))
            receive(connection, object);
    }
}

void RoomNetwork::drop(const QString& userId, MainQueue::Duration delay) {
    for (auto next = _links.begin(); next != _links.end();) {
        const auto& [connection, link] = *next++;
        if (link.userId == userId)
            close(connection, delay);
    }
}

void RoomNetwork::close(Connection connection, MainQueue::Duration delay) {
    const auto found = _links.find(connection);
    if (found == _links.end())
        return;
    QTcpSocket* const socket = found->second.socket;
    _links.erase(found);
    socket->disconnect();
    socket->disconnectFromHost();
    socket->deleteLater();
    const auto tellOthers = [this, connection] { deliver(_relay.close(connection)); };
    delay > 0ms ? MainQueue::after(_bag, delay, tellOthers) : tellOthers();
}

} // namespace mirovo
