#pragma once

#include "rtc/mvd/MvdCodec.h"

/// Each names the fields of MvdEvnt that it fills.
enum MVD_EVNT_ID : uint32_t {
    MVD_EVNT_CAPTURE_RATE = 5,     ///< `value`: frames a second; for the first stream that has the source attached
    MVD_EVNT_CAPTURE_SIZE = 6,     ///< `width`, `height`; once for every open stream
    MVD_EVNT_RECV_CODEC = 7,       ///< `codec`
    MVD_EVNT_KEY_FRAME_WANTED = 8, ///< the decoder needs one; see Mvd_TptEnableKeyReqNotify
    MVD_EVNT_FILE_ENDED = 10,      ///< the file that the stream has as its camera
    MVD_EVNT_ENCODER = 17,         ///< has no stream
    MVD_EVNT_RECV_PICTURE = 18,    ///< `width`, `height`, `quarterTurns` and `value`, when they change
    MVD_EVNT_DECODER = 19,         ///< `value`
    MVD_EVNT_RENDER_RATE = 20,     ///< `value`: frames a second; every second, also when it is 0
    MVD_EVNT_RENDER_STARTED = 21,  ///< the same, with the first report and after more than 2 s without one
    MVD_EVNT_RECV_STARTED = 22,
    MVD_EVNT_RECV_TIMEOUT = 23,
    MVD_EVNT_RECV_AGAIN = 24,
    MVD_EVNT_RECV_STOPPED = 25,
    MVD_EVNT_RTCP_TIMEOUT = 26,
    MVD_EVNT_RTCP_APP = 27,      ///< `subtype`, `name`, `data`
    MVD_EVNT_QUALITY = 28,       ///< `direction`; `value`: 1 (very bad) to 5 (very good), or 0 without statistics
    MVD_EVNT_IMAGE_CONTROL = 29, ///< `subtype`, `data`, and the `timestamp` of the picture that carried it
};

/// An event's bit in a mask.
constexpr uint32_t Mvd_EvntBit(MVD_EVNT_ID id) {
    return 1u << id;
}

enum class MvdDirection { None, Send, Receive };

struct MvdEvnt {
    MVD_EVNT_ID id{};
    MVD_STREAM_ID streamId = MVD_STREAM_NONE;
    uint32_t value = 0;
    uint32_t width = 0;
    uint32_t height = 0;
    uint32_t quarterTurns = 0;
    MvdDirection direction = MvdDirection::None;
    MvdCdcCfg codec{};
    uint8_t subtype = 0;
    uint32_t name = 0;
    uint32_t timestamp = 0;
    rtc::Bytes data{};
};

/// Runs on the task "MVD" with the module lock held, so it may call any Mvd_* function, but must not take a lock that
/// another thread holds while calling one.
using MVD_EVNT_CALLBACK = std::function<void(const MvdEvnt& event)>;

/// The module's single callback, which gets the events of the registered mask: all of them until it is changed.
int Mvd_EvntSetCallback(MVD_EVNT_CALLBACK callback);
int Mvd_EvntRegister(uint32_t mask, bool enable);

/// Listeners have a mask of their own. Fails for a key that is in use.
int Mvd_EvntAddCallback(const void* key, MVD_EVNT_CALLBACK callback, uint32_t mask);
/// Once this has returned, the listener doesn't run on any other thread.
int Mvd_EvntRemoveCallback(const void* key);
