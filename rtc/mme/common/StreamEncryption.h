#pragma once

#include "rtc/media/api/Transport.h"
#include "rtc/mme/common/CryptLayers.h"

namespace rtc {

/// A stream's encryption layers, as the voice and the video engine call them for each packet.
class StreamEncryption : public qivmme::Encryption {
public:
    explicit StreamEncryption(uint32_t streamId) : _streamId(streamId) {}

    CryptLayers& layers() { return _layers; }

    size_t encrypt(int, ByteSpan in, std::span<uint8_t> out) override {
        return _layers.encrypt(_streamId, true, in, out);
    }
    size_t encryptRtcp(int, ByteSpan in, std::span<uint8_t> out) override {
        return _layers.encrypt(_streamId, false, in, out);
    }
    size_t decrypt(int, ByteSpan in, std::span<uint8_t> out, const qivmme::PacketSource& from) override {
        return _layers.decrypt(_streamId, true, in, out, {from.ip, from.port});
    }
    size_t decryptRtcp(int, ByteSpan in, std::span<uint8_t> out, const qivmme::PacketSource& from) override {
        return _layers.decrypt(_streamId, false, in, out, {from.ip, from.port});
    }

private:
    const uint32_t _streamId;
    CryptLayers _layers;
};

} // namespace rtc
