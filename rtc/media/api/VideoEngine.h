#pragma once

#include "rtc/media/api/Trace.h"
#include "rtc/media/api/ViEBase.h"
#include "rtc/media/api/ViECapture.h"
#include "rtc/media/api/ViECodec.h"
#include "rtc/media/api/ViEEncryption.h"
#include "rtc/media/api/ViEExternalCodec.h"
#include "rtc/media/api/ViEFile.h"
#include "rtc/media/api/ViEImageProcess.h"
#include "rtc/media/api/ViENetwork.h"
#include "rtc/media/api/ViERTP_RTCP.h"
#include "rtc/media/api/ViERender.h"

namespace qivmme {

/// The video half of the media engine (library rtc_media_video). Any thread may call it, but not from one of its own
/// callbacks, ViENetwork::ReceivedRTPPacket excepted. Unless it says otherwise a call answers 0, or -1 with the cause
/// in ViEBase::LastError. Undoing what isn't there succeeds.
class VideoEngine {
public:
    static std::unique_ptr<VideoEngine> Create();
    /// Ends all channels, captures and files first. Its interfaces live as long as it does.
    virtual ~VideoEngine() = default;

    // The trace is the process's; see Trace.
    static void SetTraceFilter(uint32_t mask) { Trace::setFilter(mask); }
    static int SetTraceFile(const std::string& path) { return Trace::setFile(path) ? 0 : -1; }
    static void SetTraceCallback(TraceCallback* callback) { Trace::setCallback(callback); }

    virtual ViEBase& base() = 0;
    virtual ViECodec& codec() = 0;
    virtual ViEExternalCodec& externalCodec() = 0;
    virtual ViECapture& capture() = 0;
    virtual ViEEncryption& encryption() = 0;
    virtual ViEFile& file() = 0;
    virtual ViEImageProcess& imageProcess() = 0;
    virtual ViENetwork& network() = 0;
    virtual ViERender& render() = 0;
    virtual ViERTP_RTCP& rtpRtcp() = 0;
};

} // namespace qivmme
