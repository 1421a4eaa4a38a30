#pragma once

#include "rtc/media/video/codecs/h264/NalUnit.h"

// H.264 in RTP payloads (RFC 6184), in the single-unit and the non-interleaved mode.
namespace qivmme::h264 {

/// The payloads of one frame. A unit that doesn't fit is cut into equal fragments; with `aggregate` small ones share a
/// payload.
std::vector<rtc::Bytes> packetise(const std::vector<rtc::Bytes>& units, size_t maxPayload, bool aggregate);

/// Whether a frame can begin with this payload.
bool mayStartFrame(rtc::ByteSpan payload);

/// Appends the payload's units with start codes, or its piece of one. False for a malformed payload.
bool depacketise(rtc::ByteSpan payload, rtc::Bytes& stream);

} // namespace qivmme::h264
