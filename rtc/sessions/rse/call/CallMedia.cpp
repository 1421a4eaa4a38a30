#include "rtc/sessions/rse/call/CallMedia.h"

#include "rtc/mvc/Mvc.h"
#include "rtc/mvd/Mvd.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/profiles/MediaProfile.h"
#include "rtc/sessions/profiles/TerminalProfile.h"
#include "rtc/sessions/rsd/MainThread.h"
#include "rtc/sessions/rsd/Rsd.h"
#include "rtc/sessions/rse/call/DataPacket.h"
#include "rtc/sessions/rse/call/RseFileMgr.h"
#include "rtc/src/util/Inet.h"

using namespace std::chrono_literals;
using rtc::mnf::ApplyKind, rtc::mnf::Medium;

namespace rtc::rse {
namespace {

/// The streams of the media session.
enum StreamType : uint32_t { AudioType, VideoType, ReliableDataType, UnreliableDataType, FileType };

constexpr int ReliableUdpStartKbps = 100;
constexpr int ReliableUdpMaxKbps = 2000;
constexpr uint32_t ImageControlRequestType = 13;

std::unique_ptr<MNF_MSE> createNegotiation(MTC_CALL_ID id, const std::string& userName) {
    const uint32_t address = Zos_InetGetLocalIp();
    if (address == 0)
        rseLog.error("ExCreate no local ip.");
    const TerminalProfile* profile = Mtp_DbLocate();
    if (!profile)
        return nullptr;
    return Mnf_MseCreate({.ownerId = id,
                          .userName = userName,
                          .localAddress = {.host = Zos_InetIpToStr(address)},
                          .audioCodecs = profile->audioCodecs.names(),
                          .videoCodecs = profile->videoCodecs.names()});
}

auto sendAs(ARC_MC_ID transport, StreamType type) {
    return [=](uint32_t, ByteSpan packet, bool) { return Arc_McSend(transport, type, packet); };
}

ARC_MC_RECV receiveBy(int (*engine)(uint32_t, ByteSpan), uint32_t stream) {
    return [=](ARC_MC_ID, uint32_t, ByteSpan packet) { engine(stream, packet); };
}

void Rse_ExRecvData(MTC_CALL_ID id, ByteSpan packet) {
    const auto data = DataPacket::decode(packet);
    if (!data)
        return;
    Json info = Json::object({{MtcCallIdKey, id}, {MtcCallDataNameKey, data->name}});
    if (data->value)
        info.set(MtcCallDataValueKey, *data->value);
    Rsd_EnbLeaveNtfn(MtcCallStreamDataReceivedNotification, 0, std::move(info));
}

void notifyFile(MTC_CALL_ID id, const Lumarc::RseFile& file) {
    Rsd_EnbLeaveNtfn(MtcCallStreamFileReceivedNotification, 0,
                     Json::object({{MtcCallIdKey, id},
                                   {MtcCallFileNameKey, file.name()},
                                   {MtcCallFilePathKey, file.path()},
                                   {MtcUserDataKey, file.userData()}}));
}

bool fail(const char* line) {
    rseLog.error("%s", line);
    return false;
}

} // namespace

std::unique_ptr<CallMedia> CallMedia::open(CallSession& session, const CallHost& host) {
    const ARC_MC_ID transport = Arc_McOpen();
    if (transport == ARC_MC_NONE) {
        rseLog.error("ExCreate create media client.");
        return nullptr;
    }
    std::unique_ptr<CallMedia> media(new CallMedia(session, transport));
    media->_negotiation = createNegotiation(session.id, host.userName);
    if (!media->_negotiation) {
        rseLog.error("ExCreate create media session.");
        return nullptr;
    }
    media->followReliableUdp();
    media->openDataStreams(host.tempFolder);
    return media;
}

CallMedia::CallMedia(CallSession& session, ARC_MC_ID transport) : _session(session), _transport(transport) {}

CallMedia::~CallMedia() {
    closeStream(Medium::Video);
    closeStream(Medium::Audio);
    Arc_McClose(_transport);
}

// These may come from inside the video's send callback, where the video component must not be called.
void CallMedia::followReliableUdp() {
    const auto setRate = [this, owner = std::weak_ptr(_lifetime)](int kbps, bool withKeyFrame) {
        performOnMain(owner, [this, kbps, withKeyFrame] {
            if (_video == MVD_STREAM_NONE)
                return;
            if (withKeyFrame)
                Mvd_TptSendKeyFrame(_video);
            Mvd_RUdpSetRate(_video, kbps);
        });
    };
    const auto onSendReset = [setRate](ARC_MC_ID id, int kbps) {
        rseLog.info("ExSendReset %u.", id);
        setRate(kbps, /*withKeyFrame=*/true);
    };
    const auto onWantKbps = [setRate](ARC_MC_ID id, int kbps) {
        rseLog.info("ExSendCapChanged %u %d.", id, kbps);
        setRate(kbps, /*withKeyFrame=*/false);
    };
    const auto onRecvReset = [](ARC_MC_ID id) { rseLog.info("ExRecvReset %u.", id); };
    Arc_McRudpSetParms(_transport, {ReliableUdpStartKbps, ReliableUdpMaxKbps, onSendReset, onWantKbps, onRecvReset});
}

void CallMedia::openDataStreams(const std::string& tempFolder) {
    const auto onData = [id = _session.id](ARC_MC_ID, uint32_t, ByteSpan packet) { Rse_ExRecvData(id, packet); };
    const auto files = std::make_shared<Lumarc::RseFileMgr>(tempFolder, std::bind_front(notifyFile, _session.id));
    const auto onFilePacket = [files](ARC_MC_ID, uint32_t, ByteSpan packet) { files->Receive(packet); };
    if (Arc_McAddStrm(_transport, ReliableDataType, /*file=*/true, onData) != ZOS_OK)
        rseLog.error("OpenDataStream add reliable data stream.");
    if (Arc_McAddStrm(_transport, UnreliableDataType, /*file=*/false, onData) != ZOS_OK)
        rseLog.error("OpenDataStream add un-reliable data stream.");
    if (Arc_McAddStrm(_transport, FileType, /*file=*/true, onFilePacket) != ZOS_OK)
        rseLog.error("OpenDataStream add file stream.");
    rseLog.info("OpenDataStream.");
}

CallMedia::Offer CallMedia::negotiate(const std::string& description) {
    if (description.empty()) {
        rseLog.error("ReadSdp no SDP.");
        return Offer::Refused;
    }
    rseLog.info("ReadSdp message.\n%s", description.c_str());
    const auto offer = sdp::decode(description);
    if (!offer) {
        rseLog.error("ReadSdp decode sdp.");
        return Offer::Refused;
    }
    std::vector<Medium> added;
    for (const Medium medium : {Medium::Audio, Medium::Video}) {
        const sdp::Media* offered = offer->find(kindOf(medium));
        if (!offered || offered->port == 0 || uses(medium) || _negotiation->hasNegotiated(*offer))
            continue;
        rseLog.info("ReadSdp add stream %d.", int(medium));
        if (!addStream(medium)) {
            rseLog.error("ReadSdp add stream type %d.", int(medium));
            std::ranges::for_each(added, std::bind_front(&CallMedia::closeStream, this));
            return Offer::Refused;
        }
        added.push_back(medium);
    }
    if (Mnf_MseReadSdp(*offer, *_negotiation) == ZOS_OK && Mnf_MseNego(*_negotiation) == ZOS_OK)
        return added.empty() ? Offer::Agreed : Offer::AgreedWithNewStream;
    rejectOffer();
    return Offer::Refused;
}

void CallMedia::rejectOffer() {
    Mnf_MseReject(*_negotiation);
    for (const Medium medium : {Medium::Audio, Medium::Video}) {
        if (!uses(medium))
            closeStream(medium);
    }
}

std::optional<std::string> CallMedia::takeAnswer() {
    const auto answer = Mnf_MseFillSdp(*_negotiation);
    if (!answer) {
        rseLog.error("FillSdp fill sdp.");
        return std::nullopt;
    }
    const std::string text = sdp::encode(*answer);
    rseLog.info("FillSdp message.\n%s", text.c_str());
    return text;
}

// An engine stream is still open when its medium alone found no codec in the offer before.
bool CallMedia::addStream(Medium medium) {
    const bool isAudio = medium == Medium::Audio;
    if (isAudio ? _audio == MVC_STREAM_NONE && !openAudio() : _video == MVD_STREAM_NONE && !openVideo())
        return false;
    Mnf_MseAddStrm(*_negotiation, medium);
    Mnf_MseOpenStrm(*_negotiation, medium);
    Mnf_MseSetStrmId(*_negotiation, medium, isAudio ? _audio : _video);
    if (isAudio) {
        Mvc_SetSend(_audio, false);
        Mvc_SetPlay(_audio, false);
    } else if (const MediaSettings* profile = Mnp_DbLocate()) {
        Mvd_DevSetCapture("front");
        Mvd_ArsEnableResize(_video, profile->video.rateControl.resolutionControl);
        if (profile->video.nackLowRtt != 0 && profile->video.nackHighRtt != 0)
            Mvd_TptSetNackParam(_video, profile->video.nackLowRtt, profile->video.nackHighRtt);
    }
    rseLog.info("AddStream add %s stream.", kindOf(medium));
    return true;
}

bool CallMedia::openAudio() {
    if (Mvc_OpenE(sendAs(_transport, AudioType), /*suspend=*/false, _audio) != ZOS_OK)
        return fail("AddStream open audio channel.");
    if (Arc_McAddStrmX(_transport, AudioType, receiveBy(Mvc_TptRecvData, _audio)) == ZOS_OK)
        return true;
    Mvc_Close(std::exchange(_audio, MVC_STREAM_NONE));
    return fail("AddStream set audio stream.");
}

bool CallMedia::openVideo() {
    if (Mvd_OpenE(sendAs(_transport, VideoType), /*defer=*/false, _video) != ZOS_OK)
        return fail("AddStream open video channel.");
    if (Arc_McAddStrmX(_transport, VideoType, receiveBy(Mvd_TptRecvData, _video)) == ZOS_OK)
        return true;
    Mvd_Close(std::exchange(_video, MVD_STREAM_NONE));
    return fail("AddStream set video stream.");
}

void CallMedia::closeStream(Medium medium) {
    if (medium == Medium::Audio && _audio != MVC_STREAM_NONE) {
        Arc_McRmvStrm(_transport, AudioType);
        Mvc_GetSessionReport(_audio, _session.audioReport);
        Mvc_Close(std::exchange(_audio, MVC_STREAM_NONE));
    } else if (medium == Medium::Video && _video != MVD_STREAM_NONE) {
        _monitorTimer.stop();
        _monitor.reset();
        Arc_McRmvStrm(_transport, VideoType);
        Mvd_GetSessionReport(_video, _session.videoReport);
        Mvd_Close(std::exchange(_video, MVD_STREAM_NONE));
    } else {
        return;
    }
    // The engine hands the id out again, so the negotiation has to forget it.
    Mnf_MseCloseStrm(*_negotiation, medium);
    Mnf_MseSetStrmId(*_negotiation, medium, MNF_STRM_NONE);
    rseLog.info("CloseStream %s.", kindOf(medium));
}

bool CallMedia::connect(const std::string& endpoint, const std::string& content, std::function<void()> onFailed) {
    if (endpoint.empty() || content.empty()) {
        rseLog.error("ConnectMediaSession <%u> invalid ep:<%s> cp<%s>.", _session.id, endpoint.c_str(),
                     content.empty() ? "" : HiddenSecret);
        return false;
    }
    rseLog.info("ConnectMediaSession session<%u> ep:<%s> cp<%s>.", _session.id, endpoint.c_str(), HiddenSecret);
    const auto tellFailure = [owner = std::weak_ptr(_lifetime), onFailed = std::move(onFailed)] {
        performOnMain(owner, onFailed);
    };
    if (Arc_McStart(_transport, endpoint, content, tellFailure) != ZOS_OK)
        return fail("ConnectMediaSession failed.");
    _session.mediaState = "CONNECTING";
    return true;
}

bool CallMedia::apply() {
    Mvc_ResumeAllStrm();
    Mvd_ResumeAllStrm();
    return Mnf_MseApply(*_negotiation, ApplyKind::Parameters) == ZOS_OK;
}

void CallMedia::start() {
    Arc_McRudpEnable(_transport, Mnf_MseSessPuOn(*_negotiation));
    Mnf_MseApply(*_negotiation, ApplyKind::Direction);
    if (uses(Medium::Audio)) {
        Mvc_SetPlay(_audio, true);
        Mvc_SetRec(_audio, true);
    }
    if (uses(Medium::Video))
        startVideo();
}

void CallMedia::startVideo() {
    const bool isInStep = Mvd_SetAudioSync(_video, _audio) == ZOS_OK;
    rseLog.print(isInStep ? ZOS_LOG_INFO : ZOS_LOG_ERROR, "StartVideo %u sync.", _session.id);
    Mvd_SetUniqueName(_video, _session.name);
    Mvd_RicSetRtpExt(_video, ImageControlRequestType);
    Mvd_RicSetEnable(_video, true);
    if (Mvd_ProcStart(_video) != ZOS_OK)
        return rseLog.error("StartVideo %u.", _session.id);
    if (!_monitor)
        _monitor.emplace(monitorSink());
    if (!_monitorTimer.startPeriodic(ZOS_TASK_MAIN, 1s, [this] { _monitor->tick(_readings); }))
        rseLog.error("Iint create timer.");
    rseLog.info("StartVideo %u.", _session.id);
}

void CallMedia::finish() {
    _monitorTimer.stop();
    if (_audio != MVC_STREAM_NONE) {
        Mvc_SetSend(_audio, false);
        Mvc_SetRecv(_audio, false);
        Mvc_GetSessionReport(_audio, _session.audioReport);
    }
    if (_video != MVD_STREAM_NONE) {
        Mvd_ProcStop(_video);
        Mvd_GetSessionReport(_video, _session.videoReport);
    }
    _session.pathReport = Arc_McGetReport(_transport);
    _session.endpointHost = Arc_McGetSts(_transport, "EpAddr");
    _session.contentHost = Arc_McGetSts(_transport, "CpAddr");
    _session.mediaState = Arc_McGetState(_transport);
}

bool CallMedia::attachCamera(const std::string& camera) {
    if (camera.empty())
        return fail("AttachCamera no camera");
    if (_video == MVD_STREAM_NONE) {
        rseLog.error("AttachCamera no video %u", _session.id);
        return false;
    }
    rseLog.info("AttachCamera sess<%u> <%s>", _session.id, camera.c_str());
    return Mvd_CaptureAttach(_video, camera) == ZOS_OK;
}

} // namespace rtc::rse
