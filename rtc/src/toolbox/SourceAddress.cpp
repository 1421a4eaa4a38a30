#include "rtc/src/toolbox/SourceAddress.h"

#include <algorithm>
#include <arpa/inet.h>
#include <array>
#include <memory>
#include <netdb.h>
#include <optional>
#include <sys/socket.h>
#include <unistd.h>

namespace rtc {

namespace {

/// The part of an IPv6 address that the network gives.
using Prefix = std::array<unsigned char, 8>;

std::optional<Prefix> prefixOf(const std::string& address) {
    in6_addr whole{};
    if (inet_pton(AF_INET6, address.c_str(), &whole) != 1)
        return std::nullopt;
    Prefix prefix;
    std::copy_n(whole.s6_addr, prefix.size(), prefix.begin());
    return prefix;
}

/// A UDP socket on which `call`, which is bind or connect, has succeeded with the address; else -1.
int probeWith(const std::string& address, int (*call)(int, const sockaddr*, socklen_t)) {
    addrinfo hints{};
    hints.ai_flags = AI_NUMERICHOST;
    hints.ai_socktype = SOCK_DGRAM;
    addrinfo* first = nullptr;
    if (getaddrinfo(address.c_str(), nullptr, &hints, &first) != 0)
        return -1;
    const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> target(first, &freeaddrinfo);
    const int probe = socket(target->ai_family, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (probe < 0 || call(probe, target->ai_addr, target->ai_addrlen) == 0)
        return probe;
    close(probe);
    return -1;
}

bool isOurs(const std::string& address) {
    const int probe = probeWith(address, bind);
    return probe >= 0 && close(probe) == 0;
}

} // namespace

std::string sourceAddressFor(const std::string& destination) {
    // Connecting a UDP socket only chooses its route.
    const int probe = probeWith(destination, connect);
    if (probe < 0)
        return {};
    sockaddr_storage source{};
    auto* const address = reinterpret_cast<sockaddr*>(&source);
    socklen_t size = sizeof source;
    char text[NI_MAXHOST] = "";
    if (getsockname(probe, address, &size) == 0)
        getnameinfo(address, size, text, sizeof text, nullptr, 0, NI_NUMERICHOST);
    close(probe);
    return text;
}

bool isStillSource(const std::string& source, const std::string& destination) {
    const std::string now = sourceAddressFor(destination);
    const auto prefix = prefixOf(source);
    return now == source || (prefix && prefix == prefixOf(now) && isOurs(source));
}

} // namespace rtc
