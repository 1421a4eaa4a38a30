#pragma once

#include "rtc/arc/ArcMedia.h"
#include "rtc/mvc/MvcEvents.h"
#include "rtc/mvd/MvdEvents.h"
#include "rtc/sessions/mnf/Mnf.h"
#include "rtc/sessions/rse/call/CallHost.h"
#include "rtc/sessions/rse/call/CallSession.h"
#include "rtc/sessions/rse/call/VideoMonitor.h"
#include "rtc/src/zos/OwnedTimer.h"

namespace rtc::rse {

/// The media of one call: the voice and video streams that its descriptions ask for, the data and file streams, and
/// the media session that carries them all. For the main thread; packets pass between the engines and the media session
/// without it, by ids alone.
class CallMedia {
public:
    /// Null when there is no media session, or no negotiation, to be had.
    static std::unique_ptr<CallMedia> open(CallSession& session, const CallHost& host);
    ~CallMedia();
    CallMedia(const CallMedia&) = delete;
    CallMedia& operator=(const CallMedia&) = delete;

    enum class Offer { Refused, Agreed, AgreedWithNewStream };

    /// Reads the peer's description, opens the streams that it adds, and negotiates. They stay silent until `start`.
    /// One that is refused changes nothing.
    Offer negotiate(const std::string& description);
    /// Takes an agreement back. All is as it was before that offer.
    void rejectOffer();
    /// Our side of what was last negotiated; it can be taken once.
    std::optional<std::string> takeAnswer();
    bool uses(mnf::Medium medium) const { return Mnf_MseHasStrm(*_negotiation, medium); }
    void closeStream(mnf::Medium medium);

    /// Succeeds, and changes nothing, when the media session has been started before. `onFailed` is called on the main
    /// thread when the endpoint can't be reached or refuses us, or has lost the call later.
    bool connect(const std::string& endpoint, const std::string& content, std::function<void()> onFailed);
    /// Gives the streams the negotiated codecs and features. One whose codec or address changes stops until `start`.
    bool apply();
    void start();
    /// Stops all streams, and writes the reports into the session.
    void finish();

    bool attachCamera(const std::string& camera);

    // In CallMediaEvents.cpp.
    bool owns(const MvcEvnt& event) const { return _audio != MVC_STREAM_NONE && event.streamId == _audio; }
    bool owns(const MvdEvnt& event) const { return _video != MVD_STREAM_NONE && event.streamId == _video; }
    void onEvent(const MvcEvnt& event);
    void onEvent(const MvdEvnt& event);

private:
    CallMedia(CallSession& session, ARC_MC_ID transport);

    void followReliableUdp();
    bool addStream(mnf::Medium medium);
    bool openAudio();
    bool openVideo();
    void openDataStreams(const std::string& tempFolder);
    void startVideo();

    // In CallMediaEvents.cpp.
    VideoMonitor::Sink monitorSink();
    int& networkStatus(mnf::Medium medium);
    void onPacketsArrive(mnf::Medium medium);
    void onPacketsStop(mnf::Medium medium);
    void onQuality(mnf::Medium medium, bool isSend, uint32_t quality);
    void notifyNetworkStatus(mnf::Medium medium, bool isSend, int status) const;
    void notePictureSize(const char* cause, uint32_t width, uint32_t height);

    CallSession& _session;
    const ARC_MC_ID _transport;
    std::unique_ptr<MNF_MSE> _negotiation;
    MVC_STREAM_ID _audio = MVC_STREAM_NONE;
    MVD_STREAM_ID _video = MVD_STREAM_NONE;
    std::pair<uint32_t, uint32_t> _pictureSize;

    VideoMonitor::Readings _readings;
    /// There is one while the video is started.
    std::optional<VideoMonitor> _monitor;
    OwnedTimer _monitorTimer;
    const std::shared_ptr<void> _lifetime = std::make_shared<bool>();
};

} // namespace rtc::rse
