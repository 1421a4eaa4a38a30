#pragma once

#include "rtc/mvc/MvcTypes.h"

// Audio processing. A mode that is set while its feature is off is only stored, and counts once that is switched on.

enum MVC_AEC_MODE : uint8_t {
    MVC_AEC_NORMAL,
    MVC_AEC_OS, ///< the audio device's canceller in place of the engine's
    MVC_AEC_AES,
    MVC_AEC_ADAPTIVE_FDE,
    MVC_AEC_ADAPTIVE_SDE,
    MVC_AEC_FRAUNHOFER,
};
enum MVC_ANR_MODE : uint8_t { MVC_ANR_LOW, MVC_ANR_MID, MVC_ANR_HIGH, MVC_ANR_VERY_HIGH };
enum MVC_AGC_MODE : uint8_t { MVC_AGC_ANALOG, MVC_AGC_OS, MVC_AGC_DIGITAL, MVC_AGC_FIXED };
enum MVC_RX_AGC_MODE : uint8_t { MVC_RX_AGC_FIXED, MVC_RX_AGC_ADAPTIVE };

// Of the microphone, for all streams: echo cancellation (AEC), noise reduction (ANR) and gain control (AGC).

int Mvc_DspSetAecEnable(bool enable);
int Mvc_DspSetAecMode(uint32_t mode);
/// How strongly the canceller suppresses until it has adapted: 0 to 2.
int Mvc_DspSetAecInitSuppMode(uint32_t mode);
int Mvc_DspSetAecDelay(int milliseconds);
int Mvc_DspSetAnrEnable(bool enable);
int Mvc_DspSetAnrMode(uint32_t mode);
int Mvc_DspSetAgcEnable(bool enable);
int Mvc_DspSetAgcMode(uint32_t mode);
/// In -dBov, without the sign: 0 to 31.
int Mvc_DspSetAgcTgt(uint32_t target);

// Of what one stream plays.

int Mvc_DspSetRxAnrEnable(MVC_STREAM_ID id, bool enable);
int Mvc_DspSetRxAnrMode(MVC_STREAM_ID id, uint32_t mode);
int Mvc_DspSetRxAgcEnable(MVC_STREAM_ID id, bool enable);
int Mvc_DspSetRxAgcMode(MVC_STREAM_ID id, uint32_t mode);
int Mvc_DspSetRxAgcTgt(MVC_STREAM_ID id, uint32_t target);

/// Voice activity detection: the stream sends next to nothing in pauses. Its mode only shows in the statistics.
int Mvc_DspSetVadEnable(MVC_STREAM_ID id, bool enable);
int Mvc_DspSetVadMode(MVC_STREAM_ID id, uint32_t mode);

/// How loud the stream, or MVC_STREAM_ALL, plays just now: 0 to 100, about 8 for each doubling.
int Mvc_SpkGetLv(MVC_STREAM_ID id, uint32_t& level);
/// A factor for what the stream, or MVC_STREAM_ALL, plays.
int Mvc_SpkSetScale(MVC_STREAM_ID id, float scale);

// The audio devices. These are obsolete and warn; the current device's name is known once a stream has been sampled.

int Mvc_DevGetInput(std::string& name);
int Mvc_DevGetInputCount(uint32_t& count);
int Mvc_DevEnumInput(uint32_t index, std::string& name);
/// The name follows "speaker " or "headset ".
int Mvc_DevGetOutput(std::string& name);
int Mvc_DevGetOutputCount(uint32_t& count);
int Mvc_DevEnumOutput(uint32_t index, std::string& name);
