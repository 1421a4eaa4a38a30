#include "rtc/sessions/rne/ReachabilityWatch.h"

#include "rtc/src/toolbox/SourceAddress.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "rtc/src/toolbox/Threads.h"
#include "rtc/src/zos/Task.h"

#include <algorithm>
#include <arpa/inet.h>
#include <array>
#include <ifaddrs.h>
#include <linux/rtnetlink.h>
#include <net/if.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>
#include <utility>

using namespace std::chrono_literals;

namespace rtc {
namespace {

// A change costs the callback's owner all connections. News comes in bursts, so we wait a little before we look. That
// also lets media go first over a new link: a gateway may ignore who asks for it from the old address, as the end of an
// old connection does, and the next question is a second away. Where an interface comes and goes all the time, the wait
// doubles with each change, until there has been none for that long and the calm time.
constexpr std::chrono::milliseconds ShortestWait = 100ms;
constexpr std::chrono::milliseconds LongestWait = 2s;
constexpr std::chrono::milliseconds CalmTime = 1s;

/// Reserved for documentation: only the route to them is asked for.
constexpr std::array InternetAddresses{"192.0.2.1", "2001:db8::1"};

constexpr uint32_t groupBit(rtnetlink_groups group) {
    return 1u << (group - 1);
}

/// Of IPv6 only the part that the network gives, since a machine changes the rest by itself. Empty for an address that
/// leads nowhere beyond its link.
std::string networkOf(const sockaddr& address) {
    std::array<char, INET6_ADDRSTRLEN> text{};
    if (address.sa_family == AF_INET) {
        inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in&>(address).sin_addr, text.data(), text.size());
    } else if (address.sa_family == AF_INET6) {
        in6_addr ip = reinterpret_cast<const sockaddr_in6&>(address).sin6_addr;
        std::fill(std::begin(ip.s6_addr) + 8, std::end(ip.s6_addr), 0);
        if (!IN6_IS_ADDR_LINKLOCAL(&ip))
            inet_ntop(AF_INET6, &ip, text.data(), text.size());
    }
    return text.data();
}

bool isModem(std::string_view interface) {
    return interface.starts_with("ww") || interface.starts_with("rmnet");
}

} // namespace

std::unique_ptr<ReachabilityWatch> ReachabilityWatch::start(Callback callback, Servers servers) {
    const int routing = socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC | SOCK_NONBLOCK, NETLINK_ROUTE);
    const int stopSignal = eventfd(0, EFD_CLOEXEC);
    sockaddr_nl groups{};
    groups.nl_family = AF_NETLINK;
    // A VPN may change only the rules that choose a table of routes.
    for (const auto group : {RTNLGRP_LINK, RTNLGRP_IPV4_IFADDR, RTNLGRP_IPV6_IFADDR, RTNLGRP_IPV4_ROUTE,
                             RTNLGRP_IPV6_ROUTE, RTNLGRP_IPV4_RULE, RTNLGRP_IPV6_RULE})
        groups.nl_groups |= groupBit(group);
    std::unique_ptr<ReachabilityWatch> watch;
    if (stopSignal >= 0 && bind(routing, reinterpret_cast<const sockaddr*>(&groups), sizeof groups) == 0)
        watch = unlessOutOfThreads([&] {
            return std::unique_ptr<ReachabilityWatch>(
                new ReachabilityWatch(routing, stopSignal, std::move(callback), std::move(servers)));
        });
    if (!watch) {
        close(routing);
        close(stopSignal);
    }
    return watch;
}

ReachabilityWatch::ReachabilityWatch(int routing, int stopSignal, Callback callback, Servers servers)
    : _routing(routing), _stopSignal(stopSignal), _servers(std::move(servers)),
      _callback(std::make_shared<const Callback>(std::move(callback))),
      _thread(&ReachabilityWatch::run, this, firstView(), std::weak_ptr(_callback)) {}

ReachabilityWatch::~ReachabilityWatch() {
    eventfd_write(_stopSignal, 1);
    _thread.join();
    close(_routing);
    close(_stopSignal);
}

uint32_t ReachabilityWatch::currentFlags() {
    return flagsOf(usableAddresses());
}

ReachabilityWatch::Addresses ReachabilityWatch::usableAddresses() {
    ifaddrs* list = nullptr;
    if (getifaddrs(&list) != 0)
        return {};
    Addresses addresses;
    for (const ifaddrs* entry = list; entry; entry = entry->ifa_next) {
        if (!entry->ifa_addr || (entry->ifa_flags & (IFF_RUNNING | IFF_LOOPBACK)) != IFF_RUNNING)
            continue;
        if (const std::string text = networkOf(*entry->ifa_addr); !text.empty())
            addresses.emplace(entry->ifa_name, text);
    }
    freeifaddrs(list);
    return addresses;
}

uint32_t ReachabilityWatch::flagsOf(const Addresses& addresses) {
    if (addresses.empty())
        return 0;
    const bool onlyModems = std::ranges::all_of(addresses, [](const auto& entry) { return isModem(entry.first); });
    return onlyModems ? RNE_REACHABLE | RNE_CELLULAR : RNE_REACHABLE;
}

ReachabilityWatch::View ReachabilityWatch::firstView() const {
    View view;
    renew(view);
    return view;
}

bool ReachabilityWatch::renew(View& view) const {
    const View before = std::exchange(view, {usableAddresses(), {}});
    // Notes the way to a server, and tells whether it is new.
    const auto hasNewWay = [&](const std::string& server, const std::string& firstSource) {
        const auto known = before.sources.find(server);
        const std::string& old = known == before.sources.end() ? firstSource : known->second;
        const bool isNew = !isStillSource(old, server);
        const std::string& source = view.sources[server] = isNew ? sourceAddressFor(server) : old;
        // A route that is lost is no news, since there is no other. Its return is.
        return isNew && !source.empty();
    };
    bool internetHas = false, serversHave = false;
    for (const char* address : InternetAddresses)
        internetHas |= hasNewWay(address, "");
    const auto servers = _servers ? _servers() : std::set<std::pair<std::string, std::string>>();
    for (const auto& [server, firstSource] : servers)
        serversHave |= hasNewWay(server, firstSource);

    return flagsOf(view.addresses) != flagsOf(before.addresses) ||
           !std::ranges::includes(view.addresses, before.addresses) || (servers.empty() ? internetHas : serversHave);
}

// The kernel's messages only wake us. Most of them change nothing that matters, and some may have been lost.
void ReachabilityWatch::run(View view, const std::weak_ptr<const Callback>& callback) const {
    Stopwatch sinceChange = Stopwatch::due();
    std::chrono::milliseconds delay = ShortestWait;
    while (awaitNews()) {
        if (sinceChange.elapsed() >= (delay + CalmTime).count())
            delay = ShortestWait;
        if (!wait(delay))
            return;
        if (!renew(view))
            continue;
        delay = std::min(2 * delay, LongestWait);
        sinceChange.restart();
        Zos_ModPerform(ZOS_TASK_MAIN, [callback, flags = flagsOf(view.addresses)] {
            if (const auto alive = callback.lock())
                (*alive)(flags);
        });
    }
}

bool ReachabilityWatch::awaitNews() const {
    std::array<pollfd, 2> watched{{{_routing, POLLIN, 0}, {_stopSignal, POLLIN, 0}}};
    poll(watched.data(), watched.size(), -1);
    while (recv(_routing, nullptr, 0, MSG_TRUNC) > 0) {
    }
    return watched[1].revents == 0;
}

bool ReachabilityWatch::wait(std::chrono::milliseconds duration) const {
    pollfd stop{_stopSignal, POLLIN, 0};
    return poll(&stop, 1, int(duration.count())) == 0;
}

} // namespace rtc
