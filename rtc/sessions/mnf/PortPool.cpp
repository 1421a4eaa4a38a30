#include "rtc/sessions/mnf/PortPool.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/src/util/Inet.h"

namespace rtc::mnf {
namespace {

constexpr int64_t RestMs = 300'000;
constexpr int Attempts = 3;

} // namespace

PortPool::PortPool(PortRange range) {
    for (int port = range.min + range.min % 2; port != 0 && port < range.max; port += 2)
        _free.push_back(port);
    if (_free.empty())
        mnfLog.error("PortMapInit invalid range %d-%d.", range.min, range.max);
}

uint16_t PortPool::take() {
    for (; !_resting.empty() && _resting.front().second.elapsed() >= RestMs; _resting.pop_front())
        _free.push_back(_resting.front().first);

    for (int attempt = 0; attempt < Attempts; ++attempt) {
        if (_free.empty()) {
            mnfLog.error("PortMapGetPort get id.");
            return 0;
        }
        const uint16_t port = _free.front();
        _free.pop_front();
        if (Zos_InetUdpPortIsFree(port) && Zos_InetUdpPortIsFree(port + 1)) {
            mnfLog.info("PortMapGetPort %d.", port);
            return port;
        }
        mnfLog.warn("PortMapGetPort %d used.", port);
    }
    mnfLog.error("PortMapGetPort get failed.");
    return 0;
}

void PortPool::giveBack(uint16_t port) {
    if (port != 0)
        _resting.emplace_back(port, Stopwatch());
}

} // namespace rtc::mnf
