#pragma once

#include <string>

namespace rtc {

/// The address from which this machine's packets to `destination` leave just now; it changes with the routes. Both are
/// texts, of IPv4 or IPv6. Empty without a route, and for a text that is no address. Nothing is looked up or sent.
std::string sourceAddressFor(const std::string& destination);

} // namespace rtc
