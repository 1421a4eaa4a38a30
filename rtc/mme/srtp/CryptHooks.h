#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <functional>

namespace rtc {

/// Where a received packet came from; empty for one that was handed to the stream.
struct PacketSource {
    std::string_view ip{};
    uint16_t port = 0;
};

/// One layer of a stream's encryption. A hook writes the transformed `input` to `output` and gives its length; anything
/// below 1 drops the packet. Hooks run on the engine's threads, and any of them may be empty.
struct CryptHooks {
    using Encrypt = std::function<int(uint32_t streamId, ByteSpan input, std::span<uint8_t> output)>;
    using Decrypt = std::function<int(uint32_t streamId, ByteSpan input, std::span<uint8_t> output, PacketSource from)>;

    Encrypt encryptRtp{};
    Decrypt decryptRtp{};
    Encrypt encryptRtcp{};
    Decrypt decryptRtcp{};
};

} // namespace rtc
