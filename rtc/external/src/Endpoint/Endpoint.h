#pragma once

#include "Common/Containers.h"
#include "Common/Interface.h"

// A media session's end in the cloud.
namespace Endpoint {

using Common::String, Common::StrSet, Common::StrStrMap;

/// The two addresses at which a party may be reached directly.
struct P2pHost {
    String firstHost;
    int firstPort = 0;
    String secondHost;
    int secondPort = 0;

    bool operator==(const P2pHost&) const = default;
    auto fields() { return std::tie(firstHost, firstPort, secondHost, secondPort); }
};

/// How many bytes a session has carried, and on which way.
struct EndpointStatistics {
    static constexpr bool Versioned = true;

    long long p2pBytes = 0;
    long long serverBytes = 0;

    auto fields() { return std::tie(p2pBytes, serverBytes); }
};

#define ENDPOINT_OPERATIONS(OP)                                                                                        \
    /* `contentKeys` are for the direct content path; `settings` has "out.directContent", "out.p2p", */                \
    /* "out.mpathFactor". */                                                                                           \
    OP(connect, (String ticket, StrSet keys, StrStrMap params), (StrSet contentKeys, StrStrMap settings))              \
    /* Moves the endpoint to the connection on which this arrives. */                                                  \
    OP(reconnect, (), ())                                                                                              \
    OP(release, (EndpointStatistics statistics), ())
COMMON_INTERFACE(Endpoint, Endpoint, ENDPOINT_OPERATIONS);

#define P2P_ENDPOINT_OPERATIONS(OP)                                                                                    \
    /* Swaps addresses: the endpoint passes the call on to the other party's session. */                               \
    OP(p2pSync, (P2pHost caller), (P2pHost callee))
COMMON_INTERFACE(P2pEndpoint, Endpoint, P2P_ENDPOINT_OPERATIONS);

} // namespace Endpoint
