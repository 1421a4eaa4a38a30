#pragma once

#include "rtc/sessions/names/NetworkType.h"
#include "rtc/src/util/Result.h"

#include <functional>

// The network enabler: a table of network operations that a platform may replace. For the main thread.

using RNE_NET_CHANGED_CB = std::function<void(int networkType)>;

/// An operation that is missing fails.
struct RNE_OPS {
    /// Starts and stops watching the network.
    std::function<int()> start{};
    std::function<int()> stop{};
    std::function<int(int& networkType)> getAccNetType{};
    /// There is one subscriber; an empty one stands for none.
    std::function<int(RNE_NET_CHANGED_CB)> subsNetChanged{};
};

/// The built-in operations have a ReachabilityWatch behind them. The stack never starts it, since the client API has a
/// watch of its own; until somebody does, the type is 0 and no change is told.
RNE_OPS Rne_GetOps();
/// Fails until one of the other functions has been used.
int Rne_SetOps(RNE_OPS operations);

int Rne_GetAccNetType(int& networkType);
int Rne_SubsNetChanged(RNE_NET_CHANGED_CB callback);
