#pragma once

#include "rtc/media/files/H263.h"

// The payloads of RFC 2190. A piece of a picture may begin and end within a byte, which two payloads then share.
namespace qivmme::h263 {

/// Empty for one that has no picture header.
std::vector<rtc::Bytes> packetise(const H263Picture& picture, size_t maxPayload);
/// Whether it holds the beginning of a picture.
bool mayStartFrame(rtc::ByteSpan payload);
/// Appends the payload's part of the picture. False for a malformed payload.
bool depacketise(rtc::ByteSpan payload, rtc::Bytes& frame);

} // namespace qivmme::h263
