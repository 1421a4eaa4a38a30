#pragma once

#include "Common/Net.h"
#include "Common/NetAddr.h"
#include "rtc/src/Common/net/HostMap.h"
#include "rtc/src/Common/net/HostResolver.h"
#include "rtc/src/Common/net/NetContext.h"
#include "rtc/src/Common/net/StreamSchedule.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <thread>

namespace Common {

class NetUdpListenI;

/// The poll thread sleeps until a socket or a notice needs it. The schedule thread runs the timers. Neither keeps the
/// driver alive, and either may be the one that closes or destroys it.
class NetDriverI final : public NetDriver {
public:
    /// Throws when the system refuses.
    explicit NetDriverI(int maxSockets);
    ~NetDriverI() override;

    /// Starts the threads. The caller holds a handle.
    void start();

    void close() override;
    void setMinSleep(int ms) override;
    Handle<NetSender> listen(const String& protocol, const String& host, int port,
                             const Handle<NetReceiver>& receiver) override;
    Handle<NetSender> connect(const String& protocol, const String& localHost, int localPort, const String& remoteHost,
                              int remotePort, const Handle<NetReceiver>& receiver) override;
    Handle<NetStream> createStream(const Handle<StreamReceiver>& receiver, bool realtime, long long startPos,
                                   bool securityHead) override;
    void setConfig(const String& key, const String& value) override;
    String getConfig(const String& key) override;

    double getSendAvgKbps() override { return _context->sent.kbps(); }
    double getRecvAvgKbps() override { return _context->received.kbps(); }
    long long getSendAvgPkts() override { return _context->sent.packetsPerSecond(); }
    long long getRecvAvgPkts() override { return _context->received.packetsPerSecond(); }
    long long getSendTotalBytes() override { return _context->sent.totalBytes(); }
    long long getRecvTotalBytes() override { return _context->received.totalBytes(); }
    long long getSendTotalPkts() override { return _context->sent.totalPackets(); }
    long long getRecvTotalPkts() override { return _context->received.totalPackets(); }

    bool resolveHosts(const String& host, std::set<String>& out) override { return _resolver.resolve(host, out); }
    bool recallHosts(const String& host, std::set<String>& out) override { return _resolver.recall(host, out); }
    void renewHosts() override { _resolver.renew(); }
    bool hasRoute(const String& host) override;

private:
    static void runPoll(NetContext& context);
    static void runSchedule(NetContext& context, WeakRef<NetDriverI> driver);
    /// One round of the schedule thread, with no lock held.
    void schedule();

    Handle<NetSender> openListener(const String& protocol, const net_addr& local, const Handle<NetReceiver>& receiver);
    Handle<NetSender> openConnection(const String& protocol, const net_addr& local, const net_addr& remote,
                                     const Handle<NetReceiver>& receiver);
    std::optional<net_addr> chooseRemote(const String& host, int port);
    /// The socket that is open on this fixed address, or a new one.
    Handle<NetUdpListenI> udpSocket(const net_addr& local);

    const std::shared_ptr<NetContext> _context;
    const std::shared_ptr<StreamSchedule> _streams = std::make_shared<StreamSchedule>();
    HostMap _hostMap;
    HostResolver _resolver;
    std::mutex _udpMutex; ///< makes one step of looking for a socket and opening it
    std::atomic<bool> _closed = false;
    std::thread _pollThread;
    std::thread _scheduleThread;
};

} // namespace Common
