#include "rtc/src/dravel/Address.h"

#include "rtc/src/dravel/SystemLog.h"
#include "rtc/src/toolbox/Text.h"

#include <netdb.h>

namespace dravel {
namespace {

/// What stands between "://" and the last colon.
std::string hostOf(std::string_view address) {
    const size_t scheme = address.find("://"), port = address.rfind(':');
    return std::string(scheme == address.npos || port == scheme ? "" : address.substr(scheme + 3, port - scheme - 3));
}

} // namespace

std::optional<sockaddr_in> parse_addr(std::string_view address) {
    const std::string host = hostOf(address);
    const auto port = rtc::parseNumber<uint16_t>(address.substr(address.rfind(':') + 1));
    if (!host.empty() && !port) {
        logError("port addr invalid");
        return std::nullopt;
    }
    addrinfo hints{}, *found = nullptr;
    hints.ai_family = AF_INET;
    if (host.empty() || getaddrinfo(host == "*" ? "0.0.0.0" : host.c_str(), nullptr, &hints, &found) != 0) {
        logError("ip addr invalid:" + std::string(address));
        return std::nullopt;
    }
    sockaddr_in result = *reinterpret_cast<const sockaddr_in*>(found->ai_addr);
    freeaddrinfo(found);
    result.sin_port = htons(*port);
    return result;
}

std::string withLobbyHost(std::string address, std::string_view lobbyAddress) {
    const std::string host = lobbyAddress.starts_with("ipc://")   ? "127.0.0.1"
                             : lobbyAddress.starts_with("tcp://") ? hostOf(lobbyAddress)
                                                                  : "";
    if (const size_t star = address.find('*'); star != address.npos)
        address.replace(star, 1, host);
    return address;
}

} // namespace dravel
