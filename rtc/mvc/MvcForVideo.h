#pragma once

#include "rtc/media/api/VoiceTypes.h"
#include "rtc/mvc/MvcTypes.h"

namespace qivmme {
class VoiceEngine;
}

// For the video component's lip sync and recordings. These don't take the voice module's lock, so they may be called
// under any other. They fail unless the module runs.

/// The channel is -1 for a stream that is unknown or suspended. The engine is valid until Mvc_Stop, so video stops
/// first.
int Mvcw_GetVoeChannel(MVC_STREAM_ID id, qivmme::VoiceEngine*& engine, int& channel);
/// The codec that a recording of that MVC_FILE_TYPE is written with, without ADTS headers.
int Mvcw_GetCodecByType(uint32_t fileType, qivmme::AudioCodec& codec);
