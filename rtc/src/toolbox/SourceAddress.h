#pragma once

#include <string>

namespace rtc {

// Addresses are texts, of IPv4 or IPv6. Nothing is looked up or sent.

/// The address from which this machine's packets to `destination` leave just now; it changes with the routes. Empty
/// without a route, and for a text that is no address.
std::string sourceAddressFor(const std::string& destination);

/// Whether connections to `destination` that have our address `source` still have their way. With IPv6 a machine takes
/// a new address from time to time without any change of network, and keeps the old one for them.
bool isStillSource(const std::string& source, const std::string& destination);

} // namespace rtc
