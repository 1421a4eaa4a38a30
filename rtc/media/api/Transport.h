#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <string>

// How the packets of a voice or video channel leave and are protected. All is called on the engines' threads.
namespace qivmme {

class Transport {
public:
    virtual ~Transport() = default;
    /// True when the packet was sent. What `info` means is said where the transport is registered.
    virtual bool sendRtp(int channel, rtc::ByteSpan packet, uint32_t info) = 0;
    virtual bool sendRtcp(int channel, rtc::ByteSpan packet) = 0;
};

/// Where a packet came from; empty for one that the caller's transport brought.
struct PacketSource {
    std::string ip;
    uint16_t port = 0;
};

/// Each call writes its result to `out` and gives its length; 0 drops the packet. `out` holds at least 1500 bytes, and
/// at least 144 more than `in`. Encrypting and decrypting may run at the same time.
class Encryption {
public:
    virtual ~Encryption() = default;
    virtual size_t encrypt(int channel, rtc::ByteSpan in, std::span<uint8_t> out) = 0;
    virtual size_t encryptRtcp(int channel, rtc::ByteSpan in, std::span<uint8_t> out) = 0;
    virtual size_t decrypt(int channel, rtc::ByteSpan in, std::span<uint8_t> out, const PacketSource& source) = 0;
    virtual size_t decryptRtcp(int channel, rtc::ByteSpan in, std::span<uint8_t> out, const PacketSource& source) = 0;
};

/// A bad network that a channel's own sockets put on what they send. 0 sets no limit.
struct LinkLimits {
    uint32_t delayMs = 0;
    uint32_t jitterMs = 0;
    uint32_t lossPercent = 0;
    uint32_t bitsPerSecond = 0;
    uint32_t outOfOrderPercent = 0;
    uint32_t maxQueuedPackets = 0;
};

} // namespace qivmme
