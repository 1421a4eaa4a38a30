#pragma once

#include "rtc/src/toolbox/Bytes.h"
#include "rtc/src/util/Result.h"

#include <functional>
#include <string>

/// 1 to 160. The lowest free one is handed out, so an id comes back after its stream was closed.
using MVC_STREAM_ID = uint32_t;

inline constexpr MVC_STREAM_ID MVC_STREAM_NONE = 0;
/// Only where a function says that it takes it.
inline constexpr MVC_STREAM_ID MVC_STREAM_ALL = -1;

// A stream's send callback gives ZOS_OK when the packet was sent. It runs on the engine's threads without the module
// lock. Closing or stopping the stream waits for it, so it must not call an Mvc_* function, nor take a lock that
// somebody holds while calling one.

using MVC_SEND_E = std::function<int(MVC_STREAM_ID id, rtc::ByteSpan packet, bool isRtp)>;
/// `level` is in -dBov: 0 is the loudest, 127 silence, 128 and more none. See Mvc_IndicateAudioLevel.
using MVC_SEND_EL = std::function<int(MVC_STREAM_ID id, rtc::ByteSpan packet, bool isRtp, uint8_t level)>;
/// One AAC frame with its ADTS header, in place of RTP packets. The time stamp counts 90 kHz.
using MVC_SEND_EN = std::function<int(MVC_STREAM_ID id, rtc::ByteSpan frame, uint32_t timestamp)>;
