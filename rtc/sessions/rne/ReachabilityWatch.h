#pragma once

#include "rtc/sessions/names/NetworkType.h"

#include <functional>
#include <memory>
#include <set>
#include <string>
#include <thread>

namespace rtc {

/// Tells the main thread when this machine's way to the network has changed: an interface other than loopback has
/// gained or lost its link or an address. It sleeps on the kernel's routing socket. For the main thread.
class ReachabilityWatch {
public:
    /// Gets the bits of RNE_REACHABILITY, also when they are the same as before and only an address is new.
    using Callback = std::function<void(uint32_t flags)>;

    /// Null where the kernel doesn't let us listen.
    static std::unique_ptr<ReachabilityWatch> start(Callback callback);
    /// The callback doesn't run afterwards.
    ~ReachabilityWatch();

    static uint32_t currentFlags();

private:
    /// Pairs of interface and address.
    using Addresses = std::set<std::pair<std::string, std::string>>;

    ReachabilityWatch(int routing, int stopSignal, Callback callback);

    static Addresses usableAddresses();
    static uint32_t flagsOf(const Addresses& addresses);
    void run(Addresses known, const std::weak_ptr<const Callback>& callback) const;
    /// False when the watch is to stop.
    bool awaitNews() const;

    const int _routing;
    const int _stopSignal;
    const std::shared_ptr<const Callback> _callback;
    std::thread _thread;
};

} // namespace rtc
