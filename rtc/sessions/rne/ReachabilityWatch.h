#pragma once

#include "rtc/sessions/names/NetworkType.h"

#include <chrono>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <thread>

namespace rtc {

/// Tells the main thread when this machine's way to the network has changed: an interface other than loopback has lost
/// an address, the kind of network is another, or packets to a server leave from another address than before. A new
/// address alone is no change, since the route that leads over it may come later or never. Nor is it one that a machine
/// replaces its address in an IPv6 network, as it does each day, while it still has the one that a server knows.
///
/// It sleeps on the kernel's routing socket. For the main thread.
class ReachabilityWatch {
public:
    /// Gets the bits of RNE_REACHABILITY, also when they are the same as before.
    using Callback = std::function<void(uint32_t flags)>;
    /// Gives the addresses of the servers that count, each with ours from which it was first reached. While there are
    /// none, the way to the internet counts. It is called in `start`, and then on a thread of the watch's own.
    using Servers = std::function<std::set<std::pair<std::string, std::string>>()>;

    /// Null where the kernel doesn't let us listen, or has no thread for it.
    static std::unique_ptr<ReachabilityWatch> start(Callback callback, Servers servers = {});
    /// The callback doesn't run afterwards.
    ~ReachabilityWatch();

    static uint32_t currentFlags();

private:
    /// Pairs of interface and address; of IPv6 only the network's part.
    using Addresses = std::set<std::pair<std::string, std::string>>;

    struct View {
        Addresses addresses;
        /// By server, the address of ours from which it is reached; empty without a route.
        std::map<std::string, std::string> sources;
    };

    ReachabilityWatch(int routing, int stopSignal, Callback callback, Servers servers);

    static Addresses usableAddresses();
    static uint32_t flagsOf(const Addresses& addresses);
    View firstView() const;
    /// Whether there has been a change.
    bool renew(View& view) const;
    void run(View view, const std::weak_ptr<const Callback>& callback) const;
    // These are false when the watch is to stop.
    bool awaitNews() const;
    bool wait(std::chrono::milliseconds duration) const;

    const int _routing;
    const int _stopSignal;
    const Servers _servers;
    const std::shared_ptr<const Callback> _callback;
    std::thread _thread;
};

} // namespace rtc
