#pragma once

#include <cstdint>
#include <optional>
#include <string>

// IPv4 addresses are numbers in host byte order.

/// None unless the text is four dotted decimal numbers.
std::optional<uint32_t> Zos_InetAddr(const std::string& text);
std::string Zos_InetIpToStr(uint32_t address);
/// The address of the first interface that is up and no loopback; 0 when there is none.
uint32_t Zos_InetGetLocalIp();
/// Whether a UDP socket can be bound to the port on all local addresses just now.
bool Zos_InetUdpPortIsFree(uint16_t port);
