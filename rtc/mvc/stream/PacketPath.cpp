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

size_t PacketPath::encrypt(int, ByteSpan in, std::span<uint8_t> out) {
    return _layers.encrypt(_id, true, in, out);
}

size_t PacketPath::encryptRtcp(int, ByteSpan in, std::span<uint8_t> out) {
    return _layers.encrypt(_id, false, in, out);
}

size_t PacketPath::decrypt(int, ByteSpan in, std::span<uint8_t> out, const qivmme::PacketSource& from) {
    return _layers.decrypt(_id, true, in, out, {from.ip, from.port});
}

size_t PacketPath::decryptRtcp(int, ByteSpan in, std::span<uint8_t> out, const qivmme::PacketSource& from) {
    return _layers.decrypt(_id, false, in, out, {from.ip, from.port});
}

} // namespace rtc::mvc
