#pragma once

#include "rtc/src/toolbox/Bytes.h"

namespace rtc {

/// How one direction of a stream is protected. The defaults are those of the suite AES_CM_128_HMAC_SHA1_80.
struct SrtpPolicy {
    enum class Cipher : uint8_t { None, AesCounterMode };
    enum class Authentication : uint8_t { None, HmacSha1 };
    enum class Services : uint8_t { None, Confidentiality, Authentication, Both };

    static constexpr size_t MaxKeyLength = 64;

    /// The master key followed by the salt: 30, 38 or 46 bytes for AES-128, -192 and -256.
    Bytes key{};
    Cipher cipher = Cipher::AesCounterMode;
    Authentication authentication = Authentication::HmacSha1;
    int authKeyLength = 20;
    /// Of RTP packets; the tag of an RTCP packet always has 10 bytes.
    int authTagLength = 10;
    Services rtpServices = Services::Both;
    Services rtcpServices = Services::Both;
};

} // namespace rtc
