#include "rtc/mvc/stream/MvcwStrm.h"

namespace rtc::mvc {
namespace {

constexpr std::chrono::milliseconds SamplePeriod{2000};

/// Checks one step of a resumption.
bool resumed(int result, const char* step) {
    return !failed(result, step, "ResumeStrm");
}

} // namespace

MvcwStrm::MvcwStrm(MVC_STREAM_ID id, StreamTransport transport, CodecTable codecTable, const StreamServices& services,
                   TrafficTotals& closedTraffic)
    : _channel{services.engine, id}, network(_channel, std::move(transport)), processing(_channel, services.microphone),
      protection(_channel),
      codecs(_channel, std::move(codecTable), network.sendsFrames(), {protection, adaptiveRate, processing}),
      statistics(_channel, {network, media, protection, adaptiveRate}), media(_channel, network, statistics),
      _services(services), _closedTraffic(closedTraffic) {}

MvcwStrm::~MvcwStrm() {
    StrmClose();
}

int MvcwStrm::StrmOpen() {
    _channel.number = _channel.engine.base().CreateChannel();
    if (!_channel.isLive())
        return refuse("create channel.");
    mvcLog.info("%s created channel <%d>.", __func__, _channel.number);
    _services.directory.setChannel(id(), _channel.number);

    if (network.attach() != ZOS_OK)
        return ZOS_FAILED;
    codecs.registerAtOpen();
    if (failed(_channel.engine.rtpRtcp().RegisterRTCPObserver(_channel.number, _services.rtcpObserver),
               "RegisterRTCPObserver"))
        return ZOS_FAILED;
    return Zos_Result(
        _sampleTimer.startPeriodic(_services.task, SamplePeriod, [this] { _services.onSampleDue(*this); }));
}

void MvcwStrm::StrmClose() {
    if (!_channel.isLive())
        return;
    if (const auto counters = _channel.counters()) {
        _closedTraffic.add(*counters);
        mvcLog.info("STATISTICS %d %d", _closedTraffic.sentBytes, _closedTraffic.receivedBytes);
    }
    _services.directory.setChannel(id(), -1);
    _services.recorder.endRecordingOf(_channel.number);
    _channel.engine.rtpRtcp().DeRegisterRTCPObserver(_channel.number);

    qivmme::VoEBase& base = _channel.engine.base();
    base.StopPlayout(_channel.number);
    base.StopListen(_channel.number);
    base.StopSend(_channel.number);
    _sampleTimer.stop();
    network.detach();
    checked(base.DeleteChannel(_channel.number), "delete channel");
    _channel.number = -1;
}

// The order matters: nothing is sent before it is encrypted and has its codec, and DTMF needs a channel that sends.
int MvcwStrm::ResumeStrm() {
    const auto& kept = network.settings();
    const bool succeeded = resumed(StrmOpen(), "ResumeStrm->StrmOpen.") &&
                           (kept.remotePort == 0 || resumed(network.StrmSetRmtAddr(), "ResumeStrm->StrmSetRmtAddr.")) &&
                           resumed(network.RtcpEnableMux(kept.rtcpMux), "ResumeStrm->RtcpEnableMux.") &&
                           resumeProcessing() && resumeTransport() && resumeMedia();
    if (succeeded)
        media.sendPendingDtmf();
    return Zos_Result(succeeded);
}

bool MvcwStrm::resumeProcessing() {
    const auto& kept = processing.settings();
    return (!kept.conference || resumed(processing.SetConf(true), "ResumeStrm->SetConf.")) &&
           (!kept.rxAnrEnable || resumed(processing.DspSetRxAnrEnable(true), "ResumeStrm->DspSetRxAnrEnable.")) &&
           (!kept.rxAgcEnable || resumed(processing.DspSetRxAgcEnable(true), "ResumeStrm->DspSetRxAgcEnable.")) &&
           (kept.rxAgcTarget == 0 ||
            resumed(processing.DspSetRxAgcTgt(kept.rxAgcTarget), "ResumeStrm->DspSetRxAgcTgt.")) &&
           (!kept.vadEnable || resumed(processing.DspSetVadEnable(true), "ResumeStrm->DspSetVadEnable.")) &&
           (!kept.speakerScale || resumed(processing.SpkSetScale(*kept.speakerScale), "ResumeStrm->SpkSetScale.")) &&
           (!kept.microphoneScale ||
            resumed(processing.MicSetScale(*kept.microphoneScale), "ResumeStrm->MicSetScale."));
}

bool MvcwStrm::resumeTransport() {
    const auto& kept = network.settings();
    const bool hasLimits = kept.limits.delayMs != 0 && kept.limits.jitterMs != 0;
    const bool hasJitterBuffer = kept.jitterBuffer.delayMs >= 0 && kept.jitterBuffer.packets >= 1;
    return (!hasLimits || resumed(network.TptSetLimit(kept.limits), "ResumeStrm->TptSetLimit.")) &&
           (!hasJitterBuffer || resumed(network.JitbufSetParmX(kept.jitterBuffer), "ResumeStrm->JitbufSetParmX.")) &&
           resumed(network.IndicateAudioLevel(kept.audioLevel), "ResumeStrm->IndicateAudioLevel.") &&
           resumed(network.restoreEncryption(), "RegisterExternalEncryption.") &&
           (kept.tos == 0 || resumed(network.TosSetSend(kept.tos), "ResumeStrm->TosSetSend."));
}

bool MvcwStrm::resumeMedia() {
    codecs.registerAtResumption();
    const auto& kept = media.requests();
    return resumed(codecs.SetSendPayload(codecs.chosenPayload()), "ResumeStrm->SetSendPayload.") &&
           resumed(protection.reapplyRed(), "ResumeStrm->RedEnable.") &&
           resumed(media.SetSend(kept.send), "ResumeStrm->SetSend.") &&
           resumed(media.SetRecv(kept.receive), "ResumeStrm->SetRecv.") &&
           resumed(media.SetRec(kept.record), "ResumeStrm->SetRec.") &&
           resumed(media.SetPlay(kept.play), "ResumeStrm->SetPlay.");
}

void MvcwStrm::StatFillCfg(const AudioDevices& devices) {
    StatisticsText& text = _channel.text;
    MicrophoneProcessing& microphone = _services.microphone;
    qivmme::VoEAudioProcessing& engine = _channel.engine.audioProcessing();
    const auto& own = processing.settings();
    qivmme::AgcConfig gain;

    text.setSwitch(row::Aec, microphone.DspGetAecEnable());
    _channel.showModeName(row::AecMode, MME_AEC_MODES, microphone.DspGetAecMode());
    text.setSwitch(row::Agc, microphone.DspGetAgcEnable());
    _channel.showModeName(row::AgcMode, MME_AGC_MODES, microphone.DspGetAgcMode());
    showGainTarget(row::AgcTarget, engine.GetAgcConfig(gain), gain);
    text.setSwitch(row::RxAgc, own.rxAgcEnable);
    _channel.showModeName(row::RxAgcMode, MME_RX_AGC_MODES, own.rxAgcMode);
    showGainTarget(row::RxAgcTarget, engine.GetRxAgcConfig(_channel.number, gain), gain);

    text.setSwitch(row::Anr, microphone.DspGetAnrEnable());
    if (microphone.DspGetAnrEnable() && own.vadEnable && microphone.adoptEngineAnrMode() != ZOS_OK)
        return;
    _channel.showModeName(row::AnrMode, MME_ANR_MODES, microphone.DspGetAnrMode());

    qivmme::VoEVolumeControl& volume = _channel.engine.volumeControl();
    text.set(row::Mic, devices.inputName());
    text.setSwitch(row::MicChannelMute, media.isInputMuted());
    if (bool muted = false; media.requests().record && volume.GetSystemInputMute(muted) == 0)
        text.setSwitch(row::MicSystemMute, muted);
    else
        text.setUnavailable(row::MicSystemMute);

    text.set(row::Speaker, devices.outputName());
    text.setSwitch(row::SpeakerChannelMute, media.isPlayoutStopped());
    if (bool muted = false; media.requests().play && volume.GetSystemOutputMute(muted) == 0)
        text.setSwitch(row::SpeakerSystemMute, muted);
    else
        text.setUnavailable(row::SpeakerSystemMute);

    text.setSwitch(row::Srtp, network.srtp().isEnabled());
}

void MvcwStrm::showGainTarget(size_t row, int code, const qivmme::AgcConfig& config) {
    if (code == 0)
        _channel.text.set(row, "-" + std::to_string(config.targetLevel));
    else
        _channel.text.setUnavailable(row);
}

} // namespace rtc::mvc
