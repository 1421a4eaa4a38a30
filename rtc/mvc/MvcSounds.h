#pragma once

#include "rtc/mvc/MvcTypes.h"

/// Kinds of sound file. All but MVC_FILE_PCM_32K and MVC_FILE_AAC can be played.
enum MVC_FILE_TYPE : uint32_t {
    MVC_FILE_PCM = 1, ///< raw 16-bit samples, 16 kHz mono
    MVC_FILE_WAV = 2,
    MVC_FILE_WAV_PCM = 3,
    MVC_FILE_PCM_32K = 4,
    MVC_FILE_WAV_PCMU = 5,
    MVC_FILE_WAV_PCMA = 6,
    MVC_FILE_ILBC = 7,
    MVC_FILE_AMR = 8,
    MVC_FILE_OPUS = 9,
    MVC_FILE_AAC = 10, ///< with ADTS headers
};

inline constexpr uint32_t MVC_SOUND_ALL = -1;

/// Plays a file on the loudspeaker, in place of the one before: for ever when `cycle` is 0, else once, with
/// MVC_EVNT_SOUND_ENDED at its end. `lengthMs` plays no part; a `stopMs` of 0 means the end of the file.
int Mvc_SndPlayStartX(const std::string& path, uint32_t fileType, uint32_t lengthMs, uint32_t cycle, uint32_t startMs,
                      uint32_t stopMs);
int Mvc_SndPlayStop();
/// Stops the sound that was started under that sound type, or MVC_SOUND_ALL of those.
int Mvc_SndPlayStopByType(uint32_t soundType);

/// Has the stream, or MVC_STREAM_ALL, send a file in place of the microphone or mixed with it. `lengthMs` plays no
/// part.
int Mvc_SndSendStartX(MVC_STREAM_ID id, const std::string& path, uint32_t fileType, uint32_t lengthMs, bool loop,
                      bool mix);
int Mvc_SndSendStop(MVC_STREAM_ID id);

/// Records what the stream plays or, for MVC_STREAM_ALL and MVC_STREAM_NONE, the mix of all. A recording that runs
/// goes on.
int Mvc_RecPlayStart(MVC_STREAM_ID id, const std::string& path, uint32_t fileType);
int Mvc_RecPlayStop(MVC_STREAM_ID id);
