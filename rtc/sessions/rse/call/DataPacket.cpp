#include "rtc/sessions/rse/call/DataPacket.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/src/toolbox/ByteReader.h"

namespace rtc::rse {
namespace {

constexpr uint32_t Boundary = 0x12345678;
constexpr uint8_t Version = 1;

std::string upToZero(std::string_view text) {
    return std::string(text.substr(0, text.find('\0')));
}

} // namespace

std::optional<DataPacket> DataPacket::decode(ByteSpan packet) {
    ByteReader reader(packet);
    const uint32_t boundary = reader.u32();
    const uint8_t version = reader.u8();
    const size_t nameLength = reader.u8();
    const size_t valueLength = reader.u16();
    const size_t bodyLength = reader.remaining();
    const bool hasHeader = reader.ok();
    const std::string_view name = reader.text(nameLength);
    const std::string_view value = reader.text(valueLength);

    if (!hasHeader)
        rseLog.error("ExRecvData invalid length %zu.", packet.size());
    else if (boundary != Boundary)
        rseLog.error("ExRecvData invalid boundary.");
    else if (version != Version)
        rseLog.error("ExRecvData invalid version %d.", version);
    else if (bodyLength != nameLength + valueLength)
        rseLog.error("ExRecvData invalid %zu, expect %zu.", bodyLength, nameLength + valueLength);
    else if (!name.ends_with('\0') || !(value.empty() || value.ends_with('\0')))
        rseLog.error("ExRecvData invalid data.");
    else
        return DataPacket{upToZero(name), value.empty() ? std::nullopt : std::optional(upToZero(value))};
    return std::nullopt;
}

} // namespace rtc::rse
