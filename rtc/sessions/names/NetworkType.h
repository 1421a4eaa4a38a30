#pragma once

#include <cstdint>

enum RNE_NET_TYPE : int {
    RNE_NET_NONE = -2,
    RNE_NET_CELLULAR = 0,
    RNE_NET_WIFI = 256, ///< or any other local network
};

/// The bits with which a reachability watch describes the way to the internet.
enum RNE_REACHABILITY : uint32_t {
    RNE_REACHABLE = 1,
    RNE_CELLULAR = 2,
    RNE_CONNECTION_REQUIRED = 4,
    RNE_CONNECTION_ON_DEMAND = 8,
    RNE_CONNECTION_ON_TRAFFIC = 16,
    RNE_INTERVENTION_REQUIRED = 32,
};

constexpr RNE_NET_TYPE Rne_NetTypeOf(uint32_t flags) {
    if (!(flags & RNE_REACHABLE))
        return RNE_NET_NONE;
    if (flags & RNE_CELLULAR)
        return RNE_NET_CELLULAR;
    const bool connectsByItself =
        flags & (RNE_CONNECTION_ON_DEMAND | RNE_CONNECTION_ON_TRAFFIC) && !(flags & RNE_INTERVENTION_REQUIRED);
    return !(flags & RNE_CONNECTION_REQUIRED) || connectsByItself ? RNE_NET_WIFI : RNE_NET_NONE;
}
