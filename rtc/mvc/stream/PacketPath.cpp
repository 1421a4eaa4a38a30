#include "rtc/mvc/stream/PacketPath.h"

namespace rtc::mvc {

bool PacketPath::sendRtp(int, ByteSpan packet, uint32_t level) {
    return send(packet, true, uint8_t(level));
}

bool PacketPath::sendRtcp(int, ByteSpan packet) {
    constexpr uint8_t NoLevel = 255;
    return send(packet, false, NoLevel);
}

bool PacketPath::send(ByteSpan packet, bool isRtp, uint8_t level) const {
    if (const auto* plain = as<MVC_SEND_E>())
        return (*plain)(_id, packet, isRtp) == ZOS_OK;
    const auto* withLevel = as<MVC_SEND_EL>();
    return withLevel && (*withLevel)(_id, packet, isRtp, level) == ZOS_OK;
}

bool PacketPath::sendFrame(int, ByteSpan frame, uint32_t timestamp) {
    const auto* frames = as<MVC_SEND_EN>();
    return frames && (*frames)(_id, frame, timestamp) == ZOS_OK;
}

} // namespace rtc::mvc
