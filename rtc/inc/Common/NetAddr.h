#pragma once

#include "Common/String.h"

#include <netinet/in.h>

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

namespace Common {

/// An IPv4 or IPv6 address with a port, in the layout that the system's calls read and write.
class net_addr {
public:
    static constexpr socklen_t Capacity = sizeof(sockaddr_in6);

    /// No address; a place for the system to put one.
    net_addr() = default;
    /// The wildcard address of AF_INET or AF_INET6.
    net_addr(int family, int port);

    int family() const { return _v6.sin6_family; }
    int port() const { return ntohs(_v6.sin6_port); }
    void setPort(int port) { _v6.sin6_port = htons(static_cast<uint16_t>(port)); }
    bool isWildcard() const { return *this == net_addr(family(), port()); }

    /// A dotted quad, or all eight groups with four digits each; empty for no address.
    String host() const;
    /// "host:port", for the log.
    String text() const { return host() + ":" + String(port()); }

    sockaddr* data() { return reinterpret_cast<sockaddr*>(&_v6); }
    const sockaddr* data() const { return reinterpret_cast<const sockaddr*>(&_v6); }
    socklen_t size() const { return family() == AF_INET ? sizeof _v4 : sizeof _v6; }

    bool operator==(const net_addr& other) const;
    struct Hash {
        size_t operator()(const net_addr& addr) const;
    };

private:
    friend std::optional<net_addr> net_addr_make(std::string_view, int, int);

    std::string_view bytes() const;

    // Family and port lie at the same place in both.
    union {
        sockaddr_in6 _v6{};
        sockaddr_in _v4;
    };
};

/// An IPv4 or IPv6 text as an address; an empty text is the wildcard of `wildcardFamily`.
std::optional<net_addr> net_addr_make(std::string_view text, int port, int wildcardFamily = AF_INET);

/// Hands an address out as a sender does: true when there is one.
bool net_addr_to_text(const net_addr& addr, String& host, int& port);

/// Four numbers, each decimal, octal or hexadecimal as in C, with white space allowed around them.
std::optional<std::array<uint8_t, 4>> net_parse_ipv4(std::string_view text);

/// Eight groups, or fewer with one "::" anywhere; the last two may be written as an IPv4 address.
std::optional<std::array<uint8_t, 16>> net_parse_ipv6(std::string_view text);

} // namespace Common
