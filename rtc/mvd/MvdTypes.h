#pragma once

#include "rtc/src/toolbox/Bytes.h"
#include "rtc/src/util/Result.h"

#include <functional>
#include <string>

/// 1 to 160. The lowest free one is handed out, so an id comes back after its stream was closed.
using MVD_STREAM_ID = uint32_t;

inline constexpr MVD_STREAM_ID MVD_STREAM_NONE = 0;

// A stream's send callback gives ZOS_OK when the packet was sent. It runs on the engine's threads without the module
// lock. Closing or stopping the stream waits for it, so it must not call an Mvd_* function, nor take a lock that
// somebody holds while calling one.

using MVD_SEND_E = std::function<int(MVD_STREAM_ID id, rtc::ByteSpan packet, bool isRtp)>;
/// `layerInfo` (0 for RTCP): bits 2-3 the packet's spatial layer, 4-5 the highest spatial layer of its frame, 6 set on
/// a switching point, 8-11 the temporal level, 1 to 15.
using MVD_SEND_EL = std::function<int(MVD_STREAM_ID id, rtc::ByteSpan packet, bool isRtp, uint32_t layerInfo)>;
/// One NAL unit without a start code, in place of RTP packets. The time stamp counts 90 kHz.
using MVD_SEND_EN = std::function<int(MVD_STREAM_ID id, rtc::ByteSpan unit, uint32_t timestamp, bool endsFrame)>;
