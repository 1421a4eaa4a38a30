// A stream's channel: made, deleted, suspended and resumed. Starting and stopping are in MvdStreamProcessing.cpp, the
// reports in MvdStreamReports.cpp.

#include "rtc/mvd/stream/MvdStream.h"

#include "rtc/mme/Mme.h"

#include <utility>

namespace rtc::mvd {

MvdStream::MvdStream(MVD_STREAM_ID id, SendCallback send, const StreamContext& context)
    : _context(context), _vie(context.vie), _state(id, context.vie), _codecs(_state, context.codecs), _encoder(_state),
      _network(_state, std::move(send)), _feedback(_state, context.task), _imageControl(_vie, _state.channel),
      _sources(_state, context.captures, _codecs, _imageControl),
      _files(_state, _sources, context.codecs, context.recordingOptions, context.voice) {}

int MvdStream::StrmOpen() {
    int created = NoChannel;
    if (failed(_vie.base.CreateChannel(created), "create channel."))
        return ZOS_FAILED;
    _state.channel = created;
    mvdLog.info("%s created channel <%d>.", __func__, created);

    if (_network.setUpChannel(_context.observer) != ZOS_OK)
        return ZOS_FAILED;
    _codecs.setUpChannel();
    if (_vie.capture.NumberOfCaptureDevices() == 0)
        mvdLog.debug("%s no camera.", __func__);
    _vie.base.StartReceive(created);
    return ZOS_OK;
}

void MvdStream::Close() {
    _closed = true;
    CaptureDetach();
    _reportTimer.stop();
    if (_state.isSuspended()) {
        mvdLog.info("%s deleted suspended channel.", __func__);
        _sources.ExtCaptureStop();
        return;
    }

    mvdLog.info("%s deleted channel <%d>.", __func__, channel());
    addTrafficTo(_context.pastTraffic);
    keepReferenceRate();
    if (std::exchange(_state.processing, false))
        stopTransport();
    _sources.ExtCaptureStop();
    _network.leaveChannel();
    _vie.file.StopRecordOutgoingVideo(channel());
    _vie.file.StopRecordIncomingVideo(channel());
    _vie.base.DisconnectAudioChannel(channel());
    _vie.base.DeleteChannel(std::exchange(_state.channel, NoChannel));
}

/// The next stream starts from what this one's peer allowed.
void MvdStream::keepReferenceRate() const {
    uint32_t kbps = 0;
    _vie.rtp.SetRTCPRefTmmbrToLog(channel(), kbps);
    if (kbps != 0)
        Mme_CfgSetUint(ReferenceRateKey, static_cast<int>(kbps));
}

int MvdStream::SuspendStrm() {
    if (_state.isSuspended())
        return ZOS_OK;
    addTrafficTo(_context.pastTraffic);
    if (_state.processing) {
        ProcStop();
        _state.processing = true;
    }
    _vie.base.DisconnectAudioChannel(channel());
    _renderWatch.restart();
    if (failed(_vie.base.DeleteChannel(channel()), "MvdwEngine::Close delete channel."))
        return ZOS_FAILED;
    _state.channel = NoChannel;
    return ZOS_OK;
}

int MvdStream::ResumeStrm() {
    if (!_state.isSuspended())
        return ZOS_OK;
    // A running stream refuses a send codec, so the stream counts as stopped until it is started again.
    const bool restart = std::exchange(_state.processing, false);
    const int result = restoreSettings(restart);
    if (_state.isSuspended())
        _state.processing = restart;
    return result;
}

int MvdStream::restoreSettings(bool restart) {
    const TransportSettings& transport = _state.transport;
    const qivmme::LinkLimits& limits = transport.limits;
    const auto done = [](int result, const char* step) { return !failed(result, step, "ResumeStrm"); };

    const bool connected =
        done(StrmOpen(), "ResumeStrm->StrmOpen.") &&
        (transport.remoteRtpPort == 0 || done(_network.StrmSetRmtAddr(), "ResumeStrm->StrmSetRmtAddr.")) &&
        (_voiceStream == 0 || done(SetAudioSync(_voiceStream), "ResumeStrm->SetAudioSync.")) &&
        done(_network.RtcpEnableMux(transport.rtcpMux), "ResumeStrm->RtcpEnableMux.") &&
        done(_network.restoreEncryption(), "ResumeStrm->RegisterExternalEncryption.") &&
        (transport.mtu == 0 || done(_network.TptSetMtu(transport.mtu), "ResumeStrm->TptSetMtu.")) &&
        (limits.delayMs == 0 || limits.jitterMs == 0 ||
         done(_network.TptSetLimit(limits), "ResumeStrm->TptSetLimit.")) &&
        (!transport.red || done(_codecs.RedSetEnable(true), "ResumeStrm->RedSetEnable."));
    if (!connected)
        return ZOS_FAILED;

    _codecs.UpdateRecvCdc();
    const uint32_t payload = _state.coding.sendPayload;
    if (payload != 0 && !done(_codecs.SetSendPayload(payload), "ResumeStrm->SetSendPayload."))
        return ZOS_FAILED;
    if (transport.reliableUdp)
        _feedback.RUdpSetEnable(true);
    // Who can't send still receives, and may send later.
    const bool started = !restart || done(ProcStart(), "ResumeStrm->ProcStart.");
    return Zos_Result(done(_feedback.restoreExtensions(), "ResumeStrm->RtpSetExt.") && started);
}

int MvdStream::SetUniqueName(std::string_view name) {
    if (name.size() > qivmme::MaxVideoNameLength) {
        refuse("invalid uninque name.");
        return -1;
    }
    if (std::exchange(_uniqueName, name) == name || !_state.isRunning() || !_receiveWanted)
        return ZOS_OK;
    const int result = _vie.render.SetRenderUniqueId(channel(), name);
    return _state.show(result, "set render unique id.", Row::RenderName, name) == ZOS_OK ? ZOS_OK : -1;
}

int MvdStream::SetAudioSync(uint32_t voiceStream) {
    if (_state.isSuspended()) {
        _voiceStream = voiceStream;
        mvdLog.info("%s video(%u) audio(%u) when suspended.", __func__, id(), voiceStream);
        return ZOS_OK;
    }
    if (!Mme_CfgGetSyncAudio())
        return ZOS_OK;
    const auto voiceChannel = _context.voice.channelOf(voiceStream);
    if (!voiceChannel)
        return mvdLog.failure("%s get voe channel. %p, %u.", __func__, nullptr, voiceStream);
    _context.voice.AudioSyncEnable(true);
    mvdLog.info("%s connect audio channel returns %d.", __func__,
                _vie.base.ConnectAudioChannel(channel(), *voiceChannel));
    _voiceStream = voiceStream;
    return ZOS_OK;
}

int MvdStream::CaptureDetach() {
    _files.endCaptureRecording();
    return _sources.CaptureDetach();
}

int MvdStream::RicSetRtpExt(uint8_t requestType) {
    _imageControl.setRequestType(requestType);
    return _feedback.RtpSetExt(StreamFeedback::AppExtension, requestType);
}

} // namespace rtc::mvd
