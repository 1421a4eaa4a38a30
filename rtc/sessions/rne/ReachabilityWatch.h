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
/// an address, the kind of network is another, or a server is reached from another address than before, since its
/// packets now take another route. An address that is only new changes nothing until a route leads over it.
///
/// It sleeps on the kernel's routing socket, and looks once a second besides. For the main thread.
class ReachabilityWatch {
public:
    /// Gets the bits of RNE_REACHABILITY, also when they are the same as before.
    using Callback = std::function<void(uint32_t flags)>;
    /// Gives the addresses of the servers that count; while there is none, the way to the internet does. It is called
    /// in `start`, and then on a thread of the watch's own.
    using Servers = std::function<std::set<std::string>()>;

    /// Null where the kernel doesn't let us listen.
    static std::unique_ptr<ReachabilityWatch> start(Callback callback, Servers servers = {});
    /// The callback doesn't run afterwards.
    ~ReachabilityWatch();

    static uint32_t currentFlags();

private:
    /// Pairs of interface and address.
    using Addresses = std::set<std::pair<std::string, std::string>>;

    struct View {
        Addresses addresses;
        /// From which of our addresses each server is reached; an empty one stands for no route.
        std::map<std::string, std::string> sources;
    };

    ReachabilityWatch(int routing, int stopSignal, Callback callback, Servers servers);

    static Addresses usableAddresses();
    static uint32_t flagsOf(const Addresses& addresses);
    static bool isOtherNetwork(const View& before, const View& now);
    View look() const;
    void run(View known, const std::weak_ptr<const Callback>& callback) const;
    /// False when the watch is to stop.
    bool awaitNews() const;
    bool rest(std::chrono::milliseconds duration) const;

    const int _routing;
    const int _stopSignal;
    const Servers _servers;
    const std::shared_ptr<const Callback> _callback;
    std::thread _thread;
};

} // namespace rtc
