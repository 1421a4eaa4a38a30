#pragma once

#include "rtc/media/api/Trace.h"
#include "rtc/media/api/VoEAudioProcessing.h"
#include "rtc/media/api/VoEBase.h"
#include "rtc/media/api/VoECodec.h"
#include "rtc/media/api/VoEDtmf.h"
#include "rtc/media/api/VoEEncryption.h"
#include "rtc/media/api/VoEExternalMedia.h"
#include "rtc/media/api/VoEFile.h"
#include "rtc/media/api/VoEHardware.h"
#include "rtc/media/api/VoENetEqStats.h"
#include "rtc/media/api/VoENetwork.h"
#include "rtc/media/api/VoERTP_RTCP.h"
#include "rtc/media/api/VoEVideoSync.h"
#include "rtc/media/api/VoEVolumeControl.h"

namespace qivmme {

/// The voice half of the media engine (library rtc_media_audio). A process has one, since it has one set of sound
/// devices. Any thread may call it. Unless it says otherwise a call answers 0, or -1 with the cause in
/// VoEBase::LastError.
class VoiceEngine {
public:
    static std::unique_ptr<VoiceEngine> Create();
    /// Terminates the engine first. Its interfaces live as long as it does.
    virtual ~VoiceEngine() = default;

    // The trace is the process's; see Trace.
    static void SetTraceFilter(uint32_t mask) { Trace::setFilter(mask); }
    static int SetTraceFile(const std::string& path) { return Trace::setFile(path) ? 0 : -1; }
    static void SetTraceCallback(TraceCallback* callback) { Trace::setCallback(callback); }

    virtual VoEBase& base() = 0;
    virtual VoENetwork& network() = 0;
    virtual VoECodec& codec() = 0;
    virtual VoERTP_RTCP& rtpRtcp() = 0;
    virtual VoEVolumeControl& volumeControl() = 0;
    virtual VoEAudioProcessing& audioProcessing() = 0;
    virtual VoEFile& file() = 0;
    virtual VoEHardware& hardware() = 0;
    virtual VoEDtmf& dtmf() = 0;
    virtual VoEEncryption& encryption() = 0;
    virtual VoEVideoSync& videoSync() = 0;
    virtual VoEExternalMedia& externalMedia() = 0;
    virtual VoENetEqStats& netEqStats() = 0;
};

} // namespace qivmme
