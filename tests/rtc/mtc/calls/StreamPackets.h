#pragma once

#include "rtc/src/toolbox/ByteWriter.h"

// What a peer sends on a call's data and file streams. Texts are given with their zero bytes.
namespace support {

inline rtc::Bytes dataPacket(std::string_view name, std::string_view value, uint8_t version = 1) {
    rtc::Bytes packet;
    rtc::ByteWriter(packet).u32(0x12345678).u8(version).u8(name.size()).u16(value.size()).text(name).text(value);
    return packet;
}

inline rtc::Bytes fileHeader(std::string_view name, std::string_view userData, uint32_t length) {
    rtc::Bytes packet;
    rtc::ByteWriter writer(packet);
    writer.u32(0xFF20FE30).u8(name.size()).text(name).u8(userData.size()).text(userData).u32(length).u32(0xFF20FE30);
    return packet;
}

inline rtc::Bytes fileChunk(std::string_view content) {
    rtc::Bytes packet;
    rtc::ByteWriter(packet).u16(content.size()).text(content);
    return packet;
}

} // namespace support
