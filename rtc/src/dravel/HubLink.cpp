#include "rtc/src/dravel/HubLink.h"

#include "rtc/src/dravel/Socket.h"
#include "rtc/src/dravel/SystemLog.h"
#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"

#include <arpa/inet.h>
#include <array>
#include <unistd.h>

using rtc::ByteOrder, rtc::ByteReader, rtc::Bytes, rtc::ByteWriter;

namespace dravel {
namespace {

constexpr size_t MaxPacket = 2000;
/// A name's length goes in one byte.
constexpr size_t MaxName = 255;
/// Beyond this the names are forgotten, and learnt again as they are needed.
constexpr size_t MaxKnownActors = 10'000;
constexpr long RegistrationWaitMs = 500;
constexpr int64_t KeepaliveMs = 17'000;

int refuse(const char* reason, int line = __builtin_LINE()) {
    logError(reason, __FILE__, line);
    return Refused;
}

} // namespace

HubLink::~HubLink() {
    if (_socket >= 0)
        close(_socket);
}

void HubLink::open(const sockaddr_in& hub, const std::string& ownName) {
    if (ownName.size() > MaxName)
        throw StepFailed("overflow udp buf");
    _ownName = ownName;
    _socket = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    // A connected socket takes packets from the hub alone.
    if (_socket < 0 || connect(_socket, reinterpret_cast<const sockaddr*>(&hub), sizeof hub) != 0)
        throw StepFailed("new socket");
    char host[INET_ADDRSTRLEN];
    inet_ntop(AF_INET, &hub.sin_addr, host, sizeof host);
    logInfo("connecting to hub at udp://" + std::string(host) + ":" + std::to_string(ntohs(hub.sin_port)));
}

bool HubLink::tryToRegister() {
    Bytes registration;
    ByteWriter(registration).u32(0).u8(_ownName.size()).text(_ownName);
    sendPacket(registration);

    // A hub that is not there yet wakes the wait at once with an error, which must not make us send in a tight loop.
    for (int wakeUps = 0; wakeUps < 2; ++wakeUps) {
        waitForInput({}, _socket, RegistrationWaitMs);
        const Bytes answer = readPacket();
        ByteReader in(answer, ByteOrder::Little);
        in.skip(4);
        const uint32_t id = in.u32();
        if (in.ok() && rtc::asText(in.rest()) == _ownName) {
            const std::lock_guard lock(_mutex);
            _ownId = id;
            _sinceSent.restart();
            return true;
        }
        if (answer.empty() && errno == EAGAIN)
            break;
    }
    return false;
}

std::optional<HubLink::Datagram> HubLink::receive() {
    const Bytes packet = readPacket();
    ByteReader in(packet, ByteOrder::Little);
    const uint32_t sender = in.u32();
    if (in.atEnd())
        return std::nullopt;

    const std::lock_guard lock(_mutex);
    if (sender == _ownId) {
        if (const uint32_t announced = in.u32(); !in.atEnd() && announced != _ownId) {
            if (std::max(_names.size(), _ids.size()) >= MaxKnownActors) {
                _names.clear();
                _ids.clear();
            }
            _ids[_names[announced] = rtc::asText(in.rest())] = announced;
        }
        return std::nullopt;
    }
    if (const auto name = _names.find(sender); name != _names.end())
        return Datagram{name->second, std::string(rtc::asText(in.rest()))};

    Bytes idRequest;
    ByteWriter(idRequest, ByteOrder::Little).u32(*_ownId).bytes(packet);
    if (idRequest.size() <= MaxPacket)
        sendPacket(idRequest);
    return std::nullopt;
}

void HubLink::keepAlive() {
    const std::lock_guard lock(_mutex);
    if (!_sinceSent.restartAfter(KeepaliveMs))
        return;
    Bytes packet;
    ByteWriter(packet, ByteOrder::Little).u32(*_ownId);
    sendPacket(packet);
}

int HubLink::send(std::string_view destination, rtc::ByteSpan data) {
    const std::lock_guard lock(_mutex);
    if (!_ownId)
        return refuse("no hub connect");
    if (destination == _ownName)
        return refuse("can't sendto self");

    std::array<uint8_t, MaxPacket> buffer;
    ByteWriter out(buffer, ByteOrder::Little);
    if (const auto known = _ids.find(destination); known != _ids.end() && known->second != 0)
        out.u32(known->second);
    else
        out.u32(0).u8(destination.size()).text(destination);
    if (!out.bytes(data).ok() || destination.size() > MaxName)
        return refuse("overflow udp buf");
    sendPacket(out.written());
    _sinceSent.restart();
    return Sent;
}

Bytes HubLink::readPacket() const {
    Bytes packet(MaxPacket);
    packet.resize(std::max<ssize_t>(recv(_socket, packet.data(), packet.size(), 0), 0));
    return packet;
}

void HubLink::sendPacket(rtc::ByteSpan packet) const {
    if (::send(_socket, packet.data(), packet.size(), MSG_NOSIGNAL) < 0)
        logError("sendto");
}

} // namespace dravel
