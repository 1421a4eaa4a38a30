#include "peers/roomsocket/RoomRelay.h"

#include "rtc/src/clock/Clock.h"

#include <array>
#include <ctime>

namespace peers {
namespace {

using rtc::Json;

constexpr auto Everybody = "all";

std::string timeText() {
    const std::time_t now = std::chrono::duration_cast<std::chrono::seconds>(rtc::wallTime()).count();
    std::tm parts{};
    localtime_r(&now, &parts);
    std::array<char, 32> text{};
    return {text.data(), std::strftime(text.data(), text.size(), "%Y-%m-%d %H:%M:%S", &parts)};
}

Json message(const char* type) {
    return Json::object({{"type", type}, {"time", timeText()}});
}

} // namespace

std::vector<RoomRelay::Delivery> RoomRelay::receive(Connection from, const Json& object) {
    const std::string type = object["type"].asString();
    if (type == "login" && object["room_id"].isString() && object["client_name"].isString())
        return login(from, object);
    if (type == "say" && _clients.contains(from))
        return say(from, object);
    ++_droppedCount;
    return {};
}

std::vector<RoomRelay::Delivery> RoomRelay::login(Connection from, const Json& object) {
    std::vector<Delivery> deliveries = close(from);
    const Client& client = _clients[from] = {"c" + std::to_string(++_loginCount), object["client_name"].asString(),
                                             object["room_id"].asString()};
    Json login = message("login").set("client_id", client.id).set("client_name", client.name);
    relay(from, Everybody, login, deliveries);

    Json present = Json::array();
    for (const auto& [connection, other] : _clients) {
        if (other.room == client.room)
            present.append(Json::object({{"client_id", other.id}, {"client_name", other.name}}));
    }
    deliveries.push_back({from, login.set("client_list", std::move(present)), true});
    return deliveries;
}

std::vector<RoomRelay::Delivery> RoomRelay::say(Connection from, const Json& object) const {
    const Client& sender = _clients.at(from);
    const std::string addressee = object["to_client_id"].asString(Everybody);
    const Json say = message("say")
                         .set("from_client_id", sender.id)
                         .set("from_client_name", sender.name)
                         .set("to_client_id", addressee)
                         .set("content", object["content"]);
    std::vector<Delivery> deliveries;
    relay(from, addressee, say, deliveries);
    deliveries.push_back({from, say, true});
    return deliveries;
}

std::vector<RoomRelay::Delivery> RoomRelay::close(Connection connection) {
    std::vector<Delivery> deliveries;
    if (const auto found = _clients.find(connection); found != _clients.end()) {
        const Client& client = found->second;
        relay(connection, Everybody,
              message("logout").set("from_client_id", client.id).set("from_client_name", client.name), deliveries);
        _clients.erase(found);
    }
    return deliveries;
}

void RoomRelay::relay(Connection from, const std::string& addressee, const Json& object,
                      std::vector<Delivery>& deliveries) const {
    const std::string& room = _clients.at(from).room;
    for (const auto& [connection, client] : _clients) {
        if (connection != from && client.room == room && (addressee == Everybody || addressee == client.id))
            deliveries.push_back({connection, object});
    }
}

std::string RoomRelay::nameOf(Connection connection) const {
    const auto found = _clients.find(connection);
    return found == _clients.end() ? std::string() : found->second.name;
}

} // namespace peers
