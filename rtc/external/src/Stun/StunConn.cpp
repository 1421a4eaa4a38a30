#include "rtc/external/src/Stun/StunConn.h"

#include "Common/Random.h"
#include "Common/Time.h"

#include <climits>

using namespace Common;

namespace Stun {
namespace {

constexpr int MaxRequests = 4;
constexpr unsigned RepeatStepMs = 500;
constexpr int LengthSize = 4;

Address remoteOf(NetSender& sender) {
    Address remote;
    sender.getRemote(remote.host, remote.port);
    return remote;
}

} // namespace

// Sockets

void StunConn::setListenSender(const Handle<NetSender>& sender) {
    replace(_listenSender, sender);
}

void StunConn::setSender(const Handle<NetSender>& sender) {
    _isTcp = sender && sender->getProtocol() == "tcp";
    replace(_sender, sender);
}

void StunConn::replace(Handle<NetSender>& member, const Handle<NetSender>& sender) {
    std::unique_lock lock(_mutex);
    const Handle<NetSender> unwanted = _closed ? sender : member == sender ? nullptr : member;
    if (!_closed)
        member = sender;
    _unframed.clear();
    lock.unlock();
    if (unwanted)
        unwanted->close();
}

void StunConn::setPeerHosts(StrSet hosts) {
    const std::lock_guard lock(_mutex);
    _peerHosts = std::move(hosts);
}

void StunConn::addPeer(int port, const Handle<StunConn>& conn) {
    const std::lock_guard lock(_mutex);
    _peers[port] = conn;
}

Handle<NetReceiver> StunConn::recvConnection(const Handle<NetSender>& sender) {
    const Address remote = remoteOf(*sender);
    std::unique_lock lock(_mutex);
    if (_closed || !_peerHosts.contains(remote.host))
        return {};
    if (const auto peer = _peers.find(remote.port); peer != _peers.end()) {
        _routed.push_back(sender);
        return peer->second;
    }
    lock.unlock();
    setSender(sender);
    return this;
}

String StunConn::getProtocol() {
    const Handle<NetSender> sender = _sender;
    return sender ? sender->getProtocol() : String();
}

void StunConn::close() {
    const Handle<StunConn> alive = this; // a socket may hold the last handle
    std::unique_lock lock(_mutex);
    _closed = true;
    const auto peers = std::exchange(_peers, {});
    auto senders = std::exchange(_routed, {});
    senders.push_back(std::move(_listenSender));
    senders.push_back(std::move(_sender));
    lock.unlock();

    for (const Handle<NetSender>& sender : senders)
        if (sender)
            sender->close();
    _listener.reset();
    _receiver.reset();
}

// Binding

void StunConn::startBinding() {
    std::unique_lock lock(_mutex);
    if (!_sender)
        return;
    for (std::size_t at = 0; at < _transactionId.size(); at += sizeof(unsigned))
        rtc::storeBigEndian(&_transactionId[at], getRand(UINT_MAX));
    _sendCount = 0;
    sendRequest(lock);
}

void StunConn::tick() {
    std::unique_lock lock(_mutex);
    if (_sender && !_isTcp && _sendCount > 0 && _sendCount < MaxRequests &&
        getCurTicks() - _lastSendTicks >= unsigned(_sendCount) * RepeatStepMs)
        sendRequest(lock);
}

void StunConn::sendRequest(std::unique_lock<std::mutex>& lock) {
    ++_sendCount;
    _lastSendTicks = getCurTicks();
    const Stream request = encodeBindingRequest(_transactionId);
    const Handle<NetSender> sender = _sender;
    lock.unlock();
    sender->send(request);
}

void StunConn::answer(const Binding& request) {
    const Handle<NetSender> sender = _sender;
    const auto success = sender ? encodeBindingSuccess(request.id, remoteOf(*sender)) : std::nullopt;
    if (!success)
        return;
    sender->send(*success);
    tellConnected();
}

void StunConn::takeSuccess(const Binding& success) {
    std::unique_lock lock(_mutex);
    // Before the first request the id is all zeros, which anybody can guess.
    const bool isOurs = _sendCount > 0 && success.id == _transactionId;
    lock.unlock();
    if (const Handle<StunListener> listener = _listener; listener && isOurs && success.mapped)
        listener->onMappedAddress(this, success.mapped->host, success.mapped->port);
}

void StunConn::tellConnected() {
    _connected = true;
    if (const Handle<StunListener> listener = _listener)
        listener->onConnected(this);
}

// Data

bool StunConn::sendData(Stream packet) {
    const Handle<NetSender> sender = _sender;
    if (!sender || packet.size() > MaxDataSize)
        return false;
    if (_isTcp)
        packet.putHeadInt(packet.size());
    return sender->send(packet) > 0;
}

void StunConn::recvData(const unsigned char* data, int len) {
    const Bytes bytes(data, std::size_t(len));
    if (const auto binding = decodeBinding(bytes))
        return binding->isRequest ? answer(*binding) : takeSuccess(*binding);
    if (!_connected)
        tellConnected();
    if (!_isTcp)
        return deliver(Stream(data, len));
    for (const Stream& frame : takeFrames(bytes))
        deliver(frame);
}

void StunConn::deliver(const Stream& packet) {
    if (const Handle<DataReceiver> receiver = _receiver)
        receiver->onRecvData({}, packet);
}

/// A length that no frame can have drops all that is buffered.
std::vector<Stream> StunConn::takeFrames(Bytes bytes) {
    const std::lock_guard lock(_mutex);
    _unframed.putTail(bytes.data(), int(bytes.size()));
    std::vector<Stream> frames;
    while (_unframed.size() >= LengthSize) {
        const int length = rtc::loadBigEndian<int>(_unframed.bytes().data());
        if (length < 1 || length > MaxDataSize) {
            _unframed.clear();
        } else if (_unframed.size() >= LengthSize + length) {
            frames.push_back(_unframed.slice(LengthSize, length));
            _unframed.cutHead(LengthSize + length);
        } else {
            break;
        }
    }
    return frames;
}

} // namespace Stun
