#pragma once

#include "Common/Connection.h"
#include "Common/Containers.h"
#include "Common/Net.h"
#include "rtc/external/src/Stun/StunMessage.h"

#include <atomic>
#include <map>
#include <mutex>
#include <vector>

namespace Stun {

class StunConn;

/// Called on the poll thread, with no lock of the connection held.
class StunListener : public virtual Common::Shared {
public:
    /// The first data has arrived, or a request has been answered.
    virtual void onConnected(const Common::Handle<StunConn>& /*conn*/) {}
    /// Our request has been answered: this is our address as the other end sees it.
    virtual void onMappedAddress(const Common::Handle<StunConn>& conn, const Common::String& host, int port) = 0;
};

/// One end of a UDP or TCP exchange that sends and answers binding requests and passes everything else on as data.
/// As the receiver of a listening socket it takes in the peer's unforeseen addresses. Any thread may use it. It and
/// its sockets hold each other until it is closed.
class StunConn final : public Common::NetReceiver {
public:
    static constexpr int MaxDataSize = 2047;

    /// The receiver gets the data with an empty connection.
    StunConn(Common::Handle<StunListener> listener, Common::Handle<Common::DataReceiver> receiver)
        : _listener(std::move(listener)), _receiver(std::move(receiver)) {}

    /// Both close the one that they replace; after `close`, the one that they are given.
    void setListenSender(const Common::Handle<Common::NetSender>& sender);
    void setSender(const Common::Handle<Common::NetSender>& sender);
    /// The listening socket refuses every host that is not named here.
    void setPeerHosts(Common::StrSet hosts);
    /// What the listening socket gets from this remote port goes to `conn`.
    void addPeer(int port, const Common::Handle<StunConn>& conn);

    void startBinding();
    /// Repeats the request over UDP after 500, 1500 and 3000 ms, answered or not.
    void tick();

    bool sendData(Common::Stream packet);
    /// Empty without a sender.
    Common::String getProtocol();
    void close();

    using NetReceiver::recvData;
    void recvData(const unsigned char* data, int len) override;
    Common::Handle<NetReceiver> recvConnection(const Common::Handle<Common::NetSender>& sender) override;

private:
    void replace(Common::Handle<Common::NetSender>& member, const Common::Handle<Common::NetSender>& sender);
    void sendRequest(std::unique_lock<std::mutex>& lock);
    void answer(const Binding& request);
    void takeSuccess(const Binding& success);
    void tellConnected();
    void deliver(const Common::Stream& packet);
    std::vector<Common::Stream> takeFrames(Bytes bytes);

    // The data's way takes no lock over UDP.
    Common::Handle<StunListener> _listener;
    Common::Handle<Common::DataReceiver> _receiver;
    Common::Handle<Common::NetSender> _sender;
    std::atomic<bool> _isTcp = false;
    std::atomic<bool> _connected = false;

    std::mutex _mutex; // guards the rest
    bool _closed = false;
    Common::Handle<Common::NetSender> _listenSender;
    Common::StrSet _peerHosts;
    std::map<int, Common::Handle<StunConn>> _peers;
    std::vector<Common::Handle<Common::NetSender>> _routed; // the addresses that were handed to one of the peers
    TransactionId _transactionId{};
    int _sendCount = 0;
    unsigned _lastSendTicks = 0;
    Common::Stream _unframed;
};

} // namespace Stun
