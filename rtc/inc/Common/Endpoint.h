#pragma once

#include "Common/Containers.h"

#include <tuple>

namespace Common {

/// Where an object is served. As text: "sudp -h host -p 80 -z 512 -pt;".
struct Endpoint {
    // The keys of `options`.
    static constexpr const char* DefaultHosts = "hdflt"; ///< "1" after "-hdflt"
    static constexpr const char* DefaultMaps = "mdflt";  ///< "1" after "-mdflt"
    static constexpr const char* PairTcp = "pt";         ///< "1" after "-pt"; datagram protocols only
    static constexpr const char* MinPort = "pmin";       ///< from "-p low..high", in decimal
    static constexpr const char* MaxPort = "pmax";
    static constexpr const char* MappedHost = "m:"; ///< from "-m host"; with a prefix behind it from "-m:prefix host"

    String protocol; ///< "tcp", "udp", "stcp" or "sudp"
    String host;
    int port = 0;
    int zipThreshold = -1; ///< call data of at least this size is compressed; -1 for never
    StrStrMap options;

    /// Whether the option is "1".
    bool hasFlag(const char* key) const;
    /// The mapped host with the longest prefix that `selector` begins with, else `host`.
    String getHost(const String& selector) const;

    auto fields() { return std::tie(protocol, host, port, zipThreshold, options); }
    bool operator==(const Endpoint&) const = default;
};

using EndpointVec = std::vector<Endpoint>;

// The parsers never throw; after a failure their result holds what was read before it.

bool decodeEndpoint(const String& text, Endpoint& endpoint);
/// Endpoints between ";". False also when there is none.
bool decodeEndpointVec(const String& text, EndpointVec& endpoints);
/// Adds the values of a text's "-h" options.
bool decodeEndpointHosts(const String& text, StrVec& hosts);
/// Adds a text's "-m" options, under the keys that they have in an Endpoint.
bool decodeEndpointMaps(const String& text, StrStrMap& maps);

/// With a selector, the host is the one mapped for it and the mappings are left out.
String encodeEndpoint(const Endpoint& endpoint, const String& selector = {});
String encodeEndpointVec(const EndpointVec& endpoints, const String& selector = {});

} // namespace Common
