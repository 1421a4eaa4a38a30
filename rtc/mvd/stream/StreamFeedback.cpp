#include "rtc/mvd/stream/StreamFeedback.h"

#include "rtc/mme/MmeProvision.h"
#include "rtc/mvd/stream/StreamCodecs.h"
#include "rtc/src/toolbox/Text.h"

namespace rtc::mvd {
namespace {

using qivmme::VideoHeaderExtension;

struct ExtensionType {
    const char* name;
    VideoHeaderExtension extension;
};

constexpr std::array<ExtensionType, 5> ExtensionTypes{{
    {"EAL", VideoHeaderExtension::Orientation},
    {"EAL", VideoHeaderExtension::Orientation},
    {"CVO", VideoHeaderExtension::Cvo},
    {"APP", VideoHeaderExtension::ApplicationData},
    {"PID", VideoHeaderExtension::PictureId},
}};

constexpr uint32_t KeyRepeatPeriodMs = 1000;

} // namespace

int StreamFeedback::RtcpEnable(bool on) {
    _settings.rtcp = on;
    if (_stream.skipsEngine())
        return ZOS_OK;
    return checked(_stream.vie.rtp.SetRTCPStatus(_stream.channel, on), "set rtcp enable.");
}

int StreamFeedback::RtcpAppSend(uint8_t subtype, uint32_t name, ByteSpan data) {
    if (_stream.isSuspended()) {
        mvdLog.warn("RtcpAppSend not send when suspended.");
        return ZOS_FAILED;
    }
    return checked(_stream.vie.rtp.SendApplicationDefinedRTCPPacket(_stream.channel, subtype, name, data), "send.");
}

int StreamFeedback::RtcpGetSta(qivmme::VideoRtcpStatistics& reported, qivmme::VideoDataCounters& counters) const {
    if (_stream.skipsEngine())
        return ZOS_OK;
    if (failed(_stream.vie.rtp.GetSentRTCPStatistics(_stream.channel, reported), "get rtcp statistics."))
        return ZOS_FAILED;
    return checked(_stream.vie.rtp.GetRTPStatistics(_stream.channel, counters), "get rtp statistics.");
}

int StreamFeedback::RtpSetExt(uint32_t type, uint8_t elementId) {
    auto& ids = _settings.extensionIds;
    if (type >= ids.size())
        return mvdLog.failure("%s invalid type %d", __func__, type);

    for (size_t other = 0; other < ids.size(); ++other) {
        if (other == type || elementId == 0 || ids[other] != elementId)
            continue;
        ids[other] = 0;
        if (!_stream.isSuspended())
            dropExtensionId(ExtensionTypes[other].extension);
    }
    ids[type] = elementId;
    if (_stream.skipsEngine())
        return ZOS_OK;

    const VideoHeaderExtension extension = ExtensionTypes[type].extension;
    int result = 0;
    if (elementId == 0) {
        result = dropExtensionId(extension);
    } else {
        _stream.vie.rtp.DeregisterRtpHeaderExtension(_stream.channel, extension);
        result = _stream.vie.rtp.RegisterRtpHeaderExtension(_stream.channel, extension, elementId);
    }
    showExtensions();
    return result == 0 ? ZOS_OK : mvdLog.failure("%s Error %d for %d.", __func__, result, type);
}

/// After a type has lost its id: two types share one of the engine's extensions, which stays while either has an id.
int StreamFeedback::dropExtensionId(VideoHeaderExtension extension) const {
    const int result = _stream.vie.rtp.DeregisterRtpHeaderExtension(_stream.channel, extension);
    for (size_t type = 0; type < ExtensionTypes.size(); ++type)
        if (ExtensionTypes[type].extension == extension && _settings.extensionIds[type] != 0)
            return _stream.vie.rtp.RegisterRtpHeaderExtension(_stream.channel, extension, _settings.extensionIds[type]);
    return result;
}

void StreamFeedback::showExtensions() {
    std::string names;
    for (size_t type = 0; type < ExtensionTypes.size(); ++type)
        if (_settings.extensionIds[type] != 0)
            names.append(names.empty() ? "" : "|").append(ExtensionTypes[type].name);
    _stream.show(Row::RtpExtensions, names.empty() ? NotAvailable : names);
}

int StreamFeedback::restoreExtensions() {
    for (uint32_t type = 0; type < ExtensionTypes.size(); ++type)
        if (RtpSetExt(type, _settings.extensionIds[type]) != ZOS_OK)
            return ZOS_FAILED;
    return ZOS_OK;
}

int StreamFeedback::SetExternalRtt(uint32_t rttMs) {
    if (!_stream.skipsEngine())
        _stream.vie.rtp.SetExternalEstimatedRtt(_stream.channel, static_cast<int>(rttMs));
    return ZOS_OK;
}

int StreamFeedback::applyFir() const {
    using enum qivmme::KeyFrameRequestMethod;
    return _stream.vie.rtp.SetKeyFrameRequestMethod(_stream.channel, _settings.fir ? Fir : None);
}

int StreamFeedback::TptEnableFir(bool on) {
    _settings.fir = on;
    if (_stream.waitsForStart())
        return ZOS_OK;
    return _stream.show(applyFir(), "ser key frame request method", Row::Fir, onOff(on));
}

int StreamFeedback::TptEnableTmmbr(bool on) {
    _settings.tmmbr = on && !_settings.reliableUdp;
    if (_stream.waitsForStart())
        return ZOS_OK;
    return _stream.show(_stream.vie.rtp.SetTMMBRStatus(_stream.channel, _settings.tmmbr), "set tmmbr status.",
                        Row::Tmmbr, onOff(_settings.tmmbr));
}

int StreamFeedback::TptEnableNack(bool on) {
    _settings.nack = on && !_settings.reliableUdp;
    return ZOS_OK;
}

int StreamFeedback::TptSetNackParam(int32_t lowRttMs, int32_t highRttMs) {
    if (highRttMs == -1 ? lowRttMs < -1 : lowRttMs < 0 || lowRttMs > highRttMs)
        return mvdLog.failure("%s invalid param: low %d, high %d", __func__, lowRttMs, highRttMs);
    _settings.nackLowRttMs = lowRttMs;
    _settings.nackHighRttMs = highRttMs;
    return ZOS_OK;
}

int StreamFeedback::TptEnableRtx(bool on, uint8_t payloadType) {
    _settings.rtx = on && !_settings.reliableUdp;
    if (on)
        _settings.rtxPayload = payloadType;
    return ZOS_OK;
}

int StreamFeedback::TptEnableRpsi(bool on) {
    _stream.coding.rpsi = on && !_settings.reliableUdp;
    return ZOS_OK;
}

int StreamFeedback::TptEnableSmallNalu(bool on) {
    _stream.coding.smallNalu = on;
    return ZOS_OK;
}

int StreamFeedback::RedSetParm(const MvdRedParm& parm) {
    _settings.redParm = parm;
    return ZOS_OK;
}

int StreamFeedback::SetFECFixedProtection(bool on, uint8_t factor) {
    return _stream.vie.rtp.SetFECFixedProtection(_stream.channel, on, factor);
}

int StreamFeedback::RUdpSetEnable(bool on) {
    _settings.reliableUdp = on;
    if (on) {
        _settings.red = _settings.nack = _settings.rtx = false;
        _stream.coding.ars = _stream.coding.rpsi = false;
        TptEnableTmmbr(false);
    }
    if (!_stream.skipsEngine())
        _stream.vie.codec.RUdpSetParm(_stream.channel, on, on ? std::max(Mme_CfgGetUint(ReferenceRateKey), 0) : 0);
    return ZOS_OK;
}

int StreamFeedback::SendKeyFrame() {
    // A refusal is no failure of ours. Reading the error clears it, so that it is not taken for a later call's.
    if (!_stream.skipsEngine() && _stream.sending && _stream.vie.codec.SendKeyFrame(_stream.channel) != 0)
        _stream.vie.base.LastError();
    return ZOS_OK;
}

int StreamFeedback::TptSetKeyInterval(uint32_t milliseconds) {
    _settings.keyIntervalMs = milliseconds;
    if (milliseconds == 0)
        return ZOS_OK;
    if (_keyFrameTimer.isRunning() && !scheduleKeyFrame())
        return refuse("start timer error");
    _stream.show(Row::KeyInterval, milliseconds / 1000);
    return ZOS_OK;
}

int StreamFeedback::TptSetKeyRepeat(uint32_t count) {
    _settings.keyRepeat = count;
    return ZOS_OK;
}

int StreamFeedback::TptEnableKeyReqNotify(bool on) {
    _settings.keyRequestNotify = on;
    return ZOS_OK;
}

void StreamFeedback::startKeyFrames() {
    _keyFramesSent = 0;
    if (_settings.keyIntervalMs != 0 && !scheduleKeyFrame())
        refuse("start key frame timer.", "StrmSetSend");
}

bool StreamFeedback::scheduleKeyFrame() {
    const uint32_t delay = _keyFramesSent < _settings.keyRepeat ? KeyRepeatPeriodMs : _settings.keyIntervalMs;
    return _keyFrameTimer.startOnce(_task, std::chrono::milliseconds(delay), [this] { KeyframeTmrProc(); });
}

void StreamFeedback::KeyframeTmrProc() {
    SendKeyFrame();
    if (_settings.keyIntervalMs == 0)
        return;
    if (!scheduleKeyFrame())
        refuse("start timer error");
    ++_keyFramesSent;
}

int StreamFeedback::applyProtection() const {
    qivmme::ViERTP_RTCP& engine = _stream.vie.rtp;
    const int channel = _stream.channel;
    const bool fec = _settings.red && _settings.redPayload != 0 && _settings.fecPayload != 0;
    if (fec && _settings.nack)
        return engine.SetHybridNACKFECStatus(channel, true, _settings.redPayload, _settings.fecPayload,
                                             _settings.nackLowRttMs, _settings.nackHighRttMs);
    if (fec)
        return engine.SetFECStatus(channel, true, _settings.redPayload, _settings.fecPayload);
    if (!_settings.nack)
        engine.SetFECStatus(channel, false, 0, 0);
    return engine.SetNACKStatus(channel, _settings.nack);
}

void StreamFeedback::applySettings() {
    qivmme::ViERTP_RTCP& engine = _stream.vie.rtp;
    const int channel = _stream.channel;
    noteSwitch(engine.SetRTCPStatus(channel, _settings.rtcp), _settings.rtcp, "rtcp failed.");
    noteSwitch(applyFir(), _settings.fir, "key frame request mothod failed.");
    noteSwitch(engine.SetTMMBRStatus(channel, _settings.tmmbr), _settings.tmmbr, "tmmbr.");
    noteSwitch(engine.SetRTXStatus(channel, _settings.rtx, _settings.rtxPayload), _settings.rtx, "RTX.");
    if (applyProtection() != 0)
        mvdLog.error("StrmApplySettings %s red with %d/%d, %s nack.", enableOrDisable(_settings.red),
                     _settings.redPayload, _settings.fecPayload, _settings.nack ? "true" : "false");

    _stream.show(Row::Nack, onOff(_settings.nack));
    _stream.show(Row::Rtx, formatText("%s|%d", onOff(_settings.rtx), _settings.rtxPayload));
    _stream.show(Row::Fir, onOff(_settings.fir));
    _stream.show(Row::KeyInterval, _settings.keyIntervalMs / 1000);
    _stream.show(Row::KeyRepeat, _settings.keyRepeat);
    _stream.show(Row::Tmmbr, onOff(_settings.tmmbr));
    _stream.show(Row::RtcpMux, onOff(_settings.rtcpMux));
    _stream.show(Row::Fec, formatText("%s|%d|%d", onOff(_settings.red), _settings.redPayload, _settings.fecPayload));
}

} // namespace rtc::mvd
