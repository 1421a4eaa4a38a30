#pragma once

#include "rtc/src/toolbox/Bytes.h"

namespace qivmme::audio {

/// What one RTP packet of a voice channel will carry.
struct VoicePayload {
    static constexpr uint8_t SilentLevel = 127;

    rtc::Bytes data;
    uint8_t type = 0;
    uint32_t timestamp = 0;
    bool marker = false;
    /// How long ago the sound of its time stamp was captured.
    int ageMs = 0;
    /// See levelOf.
    uint8_t level = SilentLevel;
    bool speech = false;
};

} // namespace qivmme::audio
