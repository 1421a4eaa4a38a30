#pragma once

#include "rtc/mvc/MvcTypes.h"

/// Each names the fields of MvcEvnt that it fills. Those from MVC_EVNT_RECV_STARTED on have a stream.
enum MVC_EVNT_ID : uint32_t {
    MVC_EVNT_SOUND_ENDED = 3,  ///< `value`: the sound type, or -1 for the sound of Mvc_SndPlayStartX
    MVC_EVNT_INTERRUPTED = 5,  ///< the audio device became unusable, and all streams were suspended
    MVC_EVNT_RESUMED = 6,      ///< it is usable again, and all streams were resumed
    MVC_EVNT_INPUT_ERROR = 7,  ///< the microphone failed; `value`: the engine's channel, which is -1
    MVC_EVNT_OUTPUT_ERROR = 8, ///< the same for the loudspeaker
    MVC_EVNT_RECV_STARTED = 18,
    MVC_EVNT_RECV_TIMEOUT = 19,
    MVC_EVNT_RECV_AGAIN = 20,
    MVC_EVNT_RTCP_TIMEOUT = 21,
    MVC_EVNT_RTCP_APP = 22,  ///< `subtype`, `name`, `data`
    MVC_EVNT_QUALITY = 23,   ///< `direction`; `value`: 1 (very bad) to 5 (very good), or 0 without statistics
    MVC_EVNT_SEND_RATE = 24, ///< `value`: kbit/s with headers; only with adaptive rate and while there is no video
};

enum class MvcDirection { None, Send, Receive };

struct MvcEvnt {
    MVC_EVNT_ID id{};
    MVC_STREAM_ID streamId = MVC_STREAM_NONE;
    uint32_t value = 0;
    MvcDirection direction = MvcDirection::None;
    uint8_t subtype = 0;
    uint32_t name = 0;
    rtc::Bytes data{};

    bool operator==(const MvcEvnt&) const = default;
};

/// Runs on the task "MVC" with the module lock held, so it may call any Mvc_* function, but must not take a lock that
/// another thread holds while calling one.
using MVC_EVNT_CALLBACK = std::function<void(const MvcEvnt& event)>;

/// The module's single callback, until it stops. Once this has returned, the old one doesn't run on any other thread.
int Mvc_EvntSetCallback(MVC_EVNT_CALLBACK callback);
