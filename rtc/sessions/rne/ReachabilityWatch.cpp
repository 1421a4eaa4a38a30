#include "rtc/sessions/rne/ReachabilityWatch.h"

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

namespace rtc {
namespace {

/// Empty for an address that leads nowhere beyond its link.
std::string textOf(const sockaddr& address) {
    std::array<char, INET6_ADDRSTRLEN> text{};
    if (address.sa_family == AF_INET) {
        inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in&>(address).sin_addr, text.data(), text.size());
    } else if (address.sa_family == AF_INET6) {
        const in6_addr& ip = reinterpret_cast<const sockaddr_in6&>(address).sin6_addr;
        if (!IN6_IS_ADDR_LINKLOCAL(&ip))
            inet_ntop(AF_INET6, &ip, text.data(), text.size());
    }
    return text.data();
}

bool isModem(std::string_view interface) {
    return interface.starts_with("ww") || interface.starts_with("rmnet");
}

} // namespace

std::unique_ptr<ReachabilityWatch> ReachabilityWatch::start(Callback callback) {
    const int routing = socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC | SOCK_NONBLOCK, NETLINK_ROUTE);
    const int stopSignal = eventfd(0, EFD_CLOEXEC);
    sockaddr_nl groups{};
    groups.nl_family = AF_NETLINK;
    groups.nl_groups = RTMGRP_LINK | RTMGRP_IPV4_IFADDR | RTMGRP_IPV6_IFADDR;
    if (stopSignal < 0 || bind(routing, reinterpret_cast<const sockaddr*>(&groups), sizeof groups) != 0) {
        close(routing);
        close(stopSignal);
        return nullptr;
    }
    return std::unique_ptr<ReachabilityWatch>(new ReachabilityWatch(routing, stopSignal, std::move(callback)));
}

ReachabilityWatch::ReachabilityWatch(int routing, int stopSignal, Callback callback)
    : _routing(routing), _stopSignal(stopSignal), _callback(std::make_shared<const Callback>(std::move(callback))),
      _thread(&ReachabilityWatch::run, this, usableAddresses(), std::weak_ptr(_callback)) {}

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
        if (const std::string text = textOf(*entry->ifa_addr); !text.empty())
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

// The kernel's messages only wake us. Most of them change nothing that matters, and some may have been lost.
void ReachabilityWatch::run(Addresses known, const std::weak_ptr<const Callback>& callback) const {
    while (awaitNews()) {
        const Addresses now = usableAddresses();
        if (std::exchange(known, now) == now)
            continue;
        Zos_ModPerform(ZOS_TASK_MAIN, [callback, flags = flagsOf(now)] {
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

} // namespace rtc
