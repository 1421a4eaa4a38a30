#include "rtc/src/toolbox/SourceAddress.h"

#include <memory>
#include <netdb.h>
#include <sys/socket.h>
#include <unistd.h>

namespace rtc {

std::string sourceAddressFor(const std::string& destination) {
    addrinfo hints{};
    hints.ai_flags = AI_NUMERICHOST;
    hints.ai_socktype = SOCK_DGRAM;
    addrinfo* first = nullptr;
    if (getaddrinfo(destination.c_str(), nullptr, &hints, &first) != 0)
        return {};
    const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> peer(first, &freeaddrinfo);
    const int probe = socket(peer->ai_family, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (probe < 0)
        return {};
    sockaddr_storage source{};
    auto* const address = reinterpret_cast<sockaddr*>(&source);
    socklen_t size = sizeof source;
    // Connecting a UDP socket only chooses its route.
    const bool hasRoute =
        connect(probe, peer->ai_addr, peer->ai_addrlen) == 0 && getsockname(probe, address, &size) == 0;
    close(probe);
    char text[NI_MAXHOST] = "";
    if (hasRoute)
        getnameinfo(address, size, text, sizeof text, nullptr, 0, NI_NUMERICHOST);
    return text;
}

} // namespace rtc
