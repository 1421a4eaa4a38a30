#pragma once

#include <netinet/in.h>
#include <optional>
#include <string>

namespace dravel {

/// Resolves "scheme://host:port" for IPv4, and may block to do so. The host "*" is any address.
std::optional<sockaddr_in> parse_addr(std::string_view address);

/// A lobby writes "*" for its own host in the addresses that it hands out. This puts the host of `lobbyAddress` there.
std::string withLobbyHost(std::string address, std::string_view lobbyAddress);

} // namespace dravel
