#include "rtc/mvd/stream/PacketPath.h"

namespace rtc::mvd {

bool PacketPath::sendPacket(ByteSpan packet, bool isRtp, uint32_t info) const {
    if (const auto* send = std::get_if<MVD_SEND_EL>(&_send))
        return (*send)(_id, packet, isRtp, info) == ZOS_OK;
    if (const auto* send = std::get_if<MVD_SEND_E>(&_send))
        return (*send)(_id, packet, isRtp) == ZOS_OK;
    return false;
}

bool PacketPath::sendRtp(int, ByteSpan packet, uint32_t info) {
    return sendPacket(packet, true, info);
}

bool PacketPath::sendRtcp(int, ByteSpan packet) {
    return sendPacket(packet, false, 0);
}

bool PacketPath::sendNalUnit(int, ByteSpan unit, uint32_t timestamp, bool lastOfFrame) {
    const auto* send = std::get_if<MVD_SEND_EN>(&_send);
    return send && (*send)(_id, unit, timestamp, lastOfFrame) == ZOS_OK;
}

} // namespace rtc::mvd
