#pragma once

#include <cstdint>
#include <optional>
#include <string>

// Unless they are texts, addresses are IPv4 numbers in host byte order.

/// None unless the text is four dotted decimal numbers.
std::optional<uint32_t> Zos_InetAddr(const std::string& text);
std::string Zos_InetIpToStr(uint32_t address);
/// The address of the first interface that is up and no loopback; 0 when there is none.
uint32_t Zos_InetGetLocalIp();
/// The source address that this machine's packets to `destination` have just now; it changes with the routes. Both are
/// texts, of IPv4 or IPv6. Empty without a route, and for a text that is no address. Nothing is looked up or sent.
std::string Zos_InetGetSource(const std::string& destination);
/// Whether a UDP socket can be bound to the port on all local addresses just now.
bool Zos_InetUdpPortIsFree(uint16_t port);
