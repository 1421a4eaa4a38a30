#include "rtc/src/Common/net/NetDriverI.h"

#include "Common/Random.h"
#include "Common/Thread.h"
#include "Common/Time.h"
#include "rtc/src/Common/net/NetLog.h"
#include "rtc/src/Common/net/NetStreamI.h"
#include "rtc/src/Common/net/NetTcpConnI.h"
#include "rtc/src/Common/net/NetTcpListenI.h"
#include "rtc/src/Common/net/NetUdpConnI.h"
#include "rtc/src/Common/net/Sockets.h"

#include <pthread.h>

namespace Common {
namespace {

constexpr char HostMapsKey[] = "Network.HostMaps";
constexpr int SchedulePeriodMs = 10;
/// Nothing is sent to it.
constexpr int ProbePort = 80;

void awaitEnd(std::thread& thread) {
    if (thread.get_id() == std::this_thread::get_id())
        thread.detach();
    else if (thread.joinable())
        thread.join();
}

/// A refused receiver's last reference must not go while its caller holds locks.
Handle<NetSender> orRefuse(Handle<NetSender> sender, const Handle<NetReceiver>& receiver) {
    if (!sender && receiver)
        delayRelease(receiver);
    return sender;
}

} // namespace

Handle<NetDriver> NetDriver::create(int maxSockets) {
    try {
        const auto driver = makeHandle<NetDriverI>(maxSockets);
        driver->start();
        return driver;
    } catch (const std::exception& failure) {
        logNetwork(LogError, failure.what());
        return {};
    }
}

NetDriverI::NetDriverI(int maxSockets) : _context(std::make_shared<NetContext>(maxSockets)) {}

NetDriverI::~NetDriverI() {
    close();
}

void NetDriverI::start() {
    _scheduleThread = std::thread([context = _context, driver = WeakRef(*this)] { runSchedule(*context, driver); });
    _pollThread = std::thread([context = _context] { runPoll(*context); });
}

void NetDriverI::runPoll(NetContext& context) {
    const FrameworkWork work;
    pthread_setname_np(pthread_self(), "net-poll");
    while (!context.stopPoll) {
        context.poll.serve();
        context.notices.deliver();
    }
}

void NetDriverI::runSchedule(NetContext& context, WeakRef<NetDriverI> driver) {
    const FrameworkWork work;
    pthread_setname_np(pthread_self(), "net-schedule");
    // A destructor on another thread waits for this one; a destructor on this thread leaves the signal behind.
    while (!context.stopSchedule.wait(std::max(SchedulePeriodMs, context.minSleepMs.load()))) {
        if (const Handle<NetDriverI> alive = driver.lock())
            guarded("receiver", [&] { alive->schedule(); });
        flushDelayRelease();
    }
}

void NetDriverI::setMinSleep(int ms) {
    _context->minSleepMs = ms;
}

void NetDriverI::schedule() {
    _context->emulator.schedule();
    _streams->serve();
    _resolver.expire();
    _context->sent.update();
    _context->received.update();
}

void NetDriverI::close() {
    if (_closed.exchange(true))
        return;
    _context->poll.seal();
    _context->stopSchedule.set();
    awaitEnd(_scheduleThread);
    _context->stopPoll = true;
    _context->poll.wake();
    awaitEnd(_pollThread);

    _context->emulator.close();
    for (const Handle<NetListener>& socket : _context->poll.owners())
        socket->closeOnError();
    _streams->close();
    _context->notices.close();
}

Handle<NetSender> NetDriverI::listen(const String& protocol, const String& host, int port,
                                     const Handle<NetReceiver>& receiver) {
    const auto local = net_addr_make(host.view(), port);
    return orRefuse(local && !_closed ? openListener(protocol, *local, receiver) : nullptr, receiver);
}

Handle<NetSender> NetDriverI::openListener(const String& protocol, const net_addr& local,
                                           const Handle<NetReceiver>& receiver) {
    if (protocol == "tcp")
        return NetTcpListenI::open(_context, local, receiver);
    const Handle<NetUdpListenI> socket = protocol == "udp" ? udpSocket(local) : nullptr;
    return socket && socket->attachReceiver(receiver) ? socket : nullptr;
}

Handle<NetSender> NetDriverI::connect(const String& protocol, const String& localHost, int localPort,
                                      const String& remoteHost, int remotePort, const Handle<NetReceiver>& receiver) {
    const auto remote = _closed ? std::nullopt : chooseRemote(remoteHost, remotePort);
    const auto local = remote ? net_addr_make(localHost.view(), localPort, remote->family()) : std::nullopt;
    return orRefuse(local ? openConnection(protocol, *local, *remote, receiver) : nullptr, receiver);
}

Handle<NetSender> NetDriverI::openConnection(const String& protocol, const net_addr& local, const net_addr& remote,
                                             const Handle<NetReceiver>& receiver) {
    if (protocol == "tcp")
        return NetTcpConnI::connect(_context, local, remote, receiver);
    const Handle<NetUdpListenI> socket = protocol == "udp" ? udpSocket(local) : nullptr;
    return socket ? socket->createConn(remote, receiver) : nullptr;
}

std::optional<net_addr> NetDriverI::chooseRemote(const String& host, int port) {
    std::set<String> addresses;
    if (!resolveHosts(host, addresses))
        return {};
    if (std::set<String> reachable = addresses; addresses.size() > 1) {
        std::erase_if(reachable, [this](const String& address) { return !hasRoute(address); });
        addresses = reachable.empty() ? addresses : reachable;
    }
    const String& chosen = *std::next(addresses.begin(), getRand(static_cast<unsigned>(addresses.size()) - 1));
    return net_addr_make(_hostMap.map(chosen).view(), port);
}

bool NetDriverI::hasRoute(const String& host) {
    const auto address = net_addr_make(_hostMap.map(host).view(), ProbePort);
    return !address || socket_has_route(*address);
}

Handle<NetUdpListenI> NetDriverI::udpSocket(const net_addr& local) {
    if (local.port() == 0)
        return NetUdpListenI::open(_context, local);

    std::vector<Handle<NetListener>> releasedAfterUnlock;
    const std::lock_guard lock(_udpMutex);
    releasedAfterUnlock = _context->poll.owners();
    for (const Handle<NetListener>& owner : releasedAfterUnlock) {
        const auto socket = Handle<NetUdpListenI>::dynamicCast(owner);
        if (socket && socket->local() == local && !socket->closed())
            return socket;
    }
    return NetUdpListenI::open(_context, local);
}

Handle<NetStream> NetDriverI::createStream(const Handle<StreamReceiver>& receiver, bool realtime, long long startPos,
                                           bool securityHead) {
    return NetStreamI::open(_streams, receiver, {realtime, startPos, securityHead});
}

void NetDriverI::setConfig(const String& key, const String& value) {
    if (key == HostMapsKey)
        _hostMap.setText(value);
    else
        _context->emulator.setConfig(key, value);
}

String NetDriverI::getConfig(const String& key) {
    return key == HostMapsKey ? _hostMap.text() : _context->emulator.getConfig(key);
}

} // namespace Common
