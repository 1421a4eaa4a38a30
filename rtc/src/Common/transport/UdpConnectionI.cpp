#include "rtc/src/Common/transport/UdpConnectionI.h"

#include "Common/Log.h"

namespace Common {
namespace {

/// Stands before a packet that begins with FE or FF, which would else be taken for raw data.
constexpr unsigned char PacketEscape = 0xFE;

constexpr int AckTimeoutMs = 6000;
constexpr int AckTimeoutAfterNetworkChangeMs = 3000;
constexpr int DataTimeoutMs = 30000;

/// A stream closes itself when the peer opens it wrongly, as one that doesn't scramble does.
bool hasClosedItself(NetStream& stream) {
    return stream.isTimeout(INT_MAX, INT_MAX);
}

} // namespace

void UdpConnectionI::recvData(int first, int second, const unsigned char* data, int len) {
    if (len <= 0)
        return;
    markActive();
    if (_manager->networkChanged)
        _manager->networkChanged = false;

    // The peer's stream sends it again, and slows down.
    if (_backlog.isFull())
        return;

    const std::string_view datagram(reinterpret_cast<const char*>(data), size_t(len));
    if (isMarked(datagram))
        return recvPacket(datagram.substr(data[2] == PacketEscape ? 3 : 2));
    const std::string_view raw = unescapeRawData(datagram);
    if (_recvInProcessor)
        recvRawData(first, second, Stream(raw.data(), int(raw.size())));
    else if (const Handle<DataReceiver> receiver = _dataReceiver)
        deliverRawData(*receiver, first, second, Stream(raw.data(), int(raw.size())));
}

void UdpConnectionI::onConnClose() {
    report(LogError, "UdpConnectionI::onConnClose");
    _manager->networkChanged = true;
    close();
}

void UdpConnectionI::recvPacket(std::string_view packet) {
    if (isClosed())
        return report(LogWarning, "ConnectionI::onProcEvent closed:EventRecvData");
    if (const Handle<NetStream> stream = openStream())
        stream->recvPacket(packet.data(), int(packet.size()));
    else
        report(LogWarning, "UdpConnectionI::__onRecvData create stream failed");
}

void UdpConnectionI::onRecvData(long long, const Stream& unit) {
    char typeByte[1];
    queueReceived(unit, unit.peek(0, typeByte).starts_with(char(DataReply)), _run);
}

void UdpConnectionI::onReceived(EventRecvDataI& event) {
    if (int(event.run - _firstLiveRun) < 0)
        return;
    // A peer that starts again repeats what we have not confirmed, which may be a piece that we have already.
    if (std::exchange(_currentRun, event.run) != event.run)
        dropFragments();
    unsigned char typeByte = 0;
    if (!event.data.getByte(0, typeByte))
        return rejectData(LogInfo, "ConnectionI::__recvFragData data empty");
    event.data.cutHead(1);
    recvUnit(typeByte, std::move(event.data));
}

bool UdpConnectionI::sendUnit(uint8_t typeByte, Stream& payload) {
    const Handle<NetStream> stream = openStream();
    if (!stream) {
        report(LogError, "UdpConnectionI::__onSendFragData create stream failed");
        return false;
    }
    payload.putHeadByte(typeByte);
    return stream->sendData(payload);
}

void UdpConnectionI::onWirePacket(const Stream& packet) {
    const Handle<NetSender> sender = getSender();
    if (!sender)
        return assertPrint("sender");
    Stream datagram = packet;
    if (unsigned char first = 0; datagram.getByte(0, first) && first >= PacketEscape)
        datagram.putHeadByte(PacketEscape);
    datagram.putHeadShort(short(0xFFFF));
    markActive();
    sender->send(datagram);
}

bool UdpConnectionI::sendRawData(NetSender& sender, int first, int second, Stream escaped) {
    return sender.send(first, second, escaped) > 0;
}

/// The stream holds the connection, so none is made that the close event would not find.
Handle<NetStream> UdpConnectionI::openStream() {
    if (Handle<NetStream> stream = _stream)
        return stream;
    std::lock_guard lock(_streamMutex);
    if (!_stream && !isClosed())
        _stream = _manager->driver->createStream(this, /*realtime=*/false, /*startPos=*/-1, _secure);
    return _stream;
}

void UdpConnectionI::dropStream() {
    std::unique_lock lock(_streamMutex);
    _firstLiveRun = ++_run;
    const Handle<NetStream> stream = std::move(_stream);
    lock.unlock();
    if (!stream)
        return;
    stream->close();
    _probe = false;
}

UdpConnectionI::Due UdpConnectionI::whatIsDue(unsigned now) {
    const bool probing = _probe && !isReleased();
    const Handle<NetStream> stream = _stream;
    if (!stream)
        return probing ? Due::Probe : Due::Nothing;
    if (probing && stream->isSendEmpty() && !hasClosedItself(*stream)) {
        if (!_connected)
            return Due::Connected;
    } else if (stream->isTimeout(_manager->networkChanged ? AckTimeoutAfterNetworkChangeMs : AckTimeoutMs,
                                 DataTimeoutMs)) {
        return Due::GiveUp;
    }
    return !isReleased() && isWaitingInSilence(now) ? Due::CheckAlive : Due::Nothing;
}

void UdpConnectionI::keepAlive(unsigned now) {
    switch (whatIsDue(now)) {
    case Due::Nothing:
        return;
    case Due::Probe:
        return sendSignal(DataCheckAlive);
    case Due::Connected:
        return markConnected();
    case Due::GiveUp:
        dropStream();
        return _manager->networkChanged ? close() : markLost();
    case Due::CheckAlive:
        sendSignal(DataCheckAlive);
        return report(LogDebug, "UdpConnectionI send DataCheckAlive");
    }
}

} // namespace Common
