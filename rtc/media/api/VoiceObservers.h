#pragma once

#include "rtc/media/api/VoiceTypes.h"
#include "rtc/src/toolbox/Bytes.h"

namespace qivmme {

// What the voice engine calls, on its own threads and under none of its locks. Deregistering an object, like deleting
// its channel, waits for a call that is running; so a callback must not need a lock that is held around such calls.

class VoiceEngineObserver {
public:
    virtual ~VoiceEngineObserver() = default;
    virtual void onVoiceEvent(int channel, VoiceEvent event) = 0;
};

class VoERTCPObserver {
public:
    virtual ~VoERTCPObserver() = default;
    virtual void onRtcpApplicationData(int channel, uint8_t subtype, uint32_t name, rtc::ByteSpan data) = 0;
};

class VoEDeviceObserver {
public:
    virtual ~VoEDeviceObserver() = default;
    /// The host has taken the sound devices away, or given them back; see Mdl_AudioSetInterrupted.
    virtual void onDevicesUsable(bool usable) = 0;
};

class VoEFileObserver {
public:
    virtual ~VoEFileObserver() = default;
    /// The file that the channel played locally has reached its end.
    virtual void onFileEnded(int channel) = 0;
};

/// Takes a recording as 16-bit little-endian mono samples at 16 kHz.
class RecordingSink {
public:
    virtual ~RecordingSink() = default;
    /// False ends the recording.
    virtual bool write(rtc::ByteSpan data) = 0;
};

/// Takes the bare frames of a channel whose send codec has the format "adts".
class VoEFrameTransport {
public:
    virtual ~VoEFrameTransport() = default;
    /// One AAC frame with its 7-byte ADTS header, and its time in 90 kHz units. True when it was sent.
    virtual bool sendFrame(int channel, rtc::ByteSpan frame, uint32_t timestamp) = 0;
};

} // namespace qivmme
