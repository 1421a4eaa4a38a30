#include "rtc/mvd/stream/StreamCodecs.h"

#include "rtc/mme/MmeProvision.h"
#include "rtc/src/toolbox/Text.h"

#include <algorithm>

namespace rtc::mvd {
namespace {

constexpr std::string_view H264 = "H264";
constexpr std::string_view H264Svc = "H264-SVC";
constexpr std::string_view Vp8 = "VP8";
constexpr uint8_t MaxLayers = 4;

/// The engine numbers profiles and levels by their places here.
constexpr uint8_t ProfileIdcs[] = {66, 77, 88, 100};
constexpr uint8_t LevelIdcs[] = {10, 9, 11, 12, 13, 20, 21, 22, 30, 31, 32, 40, 41, 42, 50, 51};

const std::string& nameOf(const CodecEntry& entry) {
    return entry.record.pcName;
}

uint32_t payloadOf(const CodecEntry& entry) {
    return entry.record.iPayload;
}

/// A cautious start rate in bit/s, from what the last peer allowed.
uint32_t ArsGetRefTmmbr() {
    const int reference = Mme_CfgGetUint(ReferenceRateKey);
    if (reference < 0)
        return 150'000;
    const int kbps = std::clamp(reference, 80, 250);
    mvdLog.info("%s curTmmbr reference value is %f.", __func__, double(kbps));
    return kbps * 1000;
}

void H264Opt2Codec(const MvdCdcCfg& record, qivmme::H264Settings& h264) {
    if (const auto profile = std::ranges::find(ProfileIdcs, record.profileIdc); profile != std::end(ProfileIdcs))
        h264.profile = static_cast<int>(profile - ProfileIdcs);
    else
        mvdLog.warn("%s not support this H264 profile %d", __func__, record.profileIdc);
    if (const auto level = std::ranges::find(LevelIdcs, record.levelIdc); level != std::end(LevelIdcs))
        h264.level = static_cast<int>(level - LevelIdcs);
    else
        mvdLog.warn("%s not support this H264 level %d", __func__, record.levelIdc);
    h264.singleNalUnits = record.smallNalu;
}

} // namespace

int StreamCodecs::SetCdc(MvdCdcCfg& record) {
    if (record.iFrameRate == 0)
        return refuse("invalid framerate.");
    if (record.iBitRate == 0)
        record.iBitRate = ArsGetRefTmmbr();
    mvdLog.debug("%s input name:%s pl:%d br:%d fr:%d size:%dx%d", __func__, record.pcName.c_str(), record.iPayload,
                 record.iBitRate, record.iFrameRate, record.iXRes, record.iYRes);
    if (record.pcName == H264Svc && (record.temporalLayers > MaxLayers || record.spatialLayers > MaxLayers))
        return refuse("SVC invalid config.");
    const auto entry = std::ranges::find(_entries, record.pcName, nameOf);
    if (entry == _entries.end())
        return mvdLog.failure("%s codec %s is not found", __func__, record.pcName.c_str());

    freePayloadType(*entry, record.iPayload);
    entry->record = record;
    receiveAs(entry->carrier.name, record.iPayload);
    return ZOS_OK;
}

/// Whoever has the wanted type gets the taker's present one.
void StreamCodecs::freePayloadType(const CodecEntry& taker, uint32_t wanted) {
    const uint32_t spare = taker.record.iPayload;
    if (wanted == spare)
        return;
    TransportSettings& transport = _stream.transport;
    if (const auto holder = std::ranges::find(_entries, wanted, payloadOf); holder != _entries.end()) {
        holder->record.iPayload = spare;
        receiveAs(holder->carrier.name, spare);
    } else if (transport.fecPayload == wanted) {
        transport.fecPayload = static_cast<uint8_t>(spare);
        receiveAs("ulpfec", spare);
    } else if (transport.redPayload == wanted) {
        transport.redPayload = static_cast<uint8_t>(spare);
        receiveAs("red", spare);
    }
}

int StreamCodecs::receiveAs(std::string_view engineCodec, uint32_t payloadType) const {
    auto codec = _catalog.engineCodec(engineCodec);
    if (!codec || _stream.isSuspended())
        return ZOS_FAILED;
    codec->payloadType = static_cast<int>(payloadType);
    return _stream.vie.codec.SetReceiveCodec(_stream.channel, *codec);
}

int StreamCodecs::GetCdc(std::string_view name, MvdCdcCfg& record) const {
    const auto entry = std::ranges::find(_entries, name, nameOf);
    if (entry == _entries.end())
        return mvdLog.failure("%s codec %s not found.", __func__, std::string(name).c_str());
    record = entry->record;
    return ZOS_OK;
}

int StreamCodecs::GetSendCdc(MvdCdcCfg& record) const {
    const auto entry = std::ranges::find(_entries, _stream.coding.sendPayload, payloadOf);
    if (entry == _entries.end())
        return mvdLog.failure("%s codec payload %d not found.", __func__, _stream.coding.sendPayload);
    record = entry->record;
    return ZOS_OK;
}

int StreamCodecs::SetExtCdc(std::string_view name) {
    if (_stream.isRunning())
        return mvdLog.failure("%s stream [%u] when running", __func__, _stream.id);
    _stream.coding.externalCodec = name;
    return ZOS_OK;
}

void StreamCodecs::setUpChannel() const {
    const std::vector<CodecEntry>& builtIn = _catalog.entries();
    for (const CodecEntry& entry : builtIn)
        _stream.vie.codec.SetReceiveCodec(_stream.channel, entry.engineCodec());
    if (!builtIn.empty())
        _stream.vie.codec.SetSendCodec(_stream.channel, builtIn.front().engineCodec(), true);
}

void StreamCodecs::UpdateRecvCdc() const {
    for (const CodecEntry& entry : _entries) {
        const int result = receiveAs(entry.carrier.name, entry.record.iPayload);
        mvdLog.info("%s set receive codec %d, %d, %s", __func__, result, entry.record.iPayload,
                    entry.carrier.name.c_str());
    }
}

int StreamCodecs::SetSendPayload(uint32_t payloadType) {
    if (_stream.isSuspended()) {
        _stream.coding.sendPayload = payloadType;
        mvdLog.info("%s when suspended.", __func__);
        return ZOS_OK;
    }
    if (_stream.processing)
        return refuse("when running.");

    const Vie& vie = _stream.vie;
    const int channel = _stream.channel;
    const auto type = static_cast<int>(payloadType);
    if (failed(vie.externalCodec.DeRegisterExternalSendCodec(channel, type), "unset external send codec.") ||
        failed(vie.externalCodec.DeRegisterExternalReceiveCodec(channel, type), "unset external receive codec."))
        return ZOS_FAILED;
    const auto entry = std::ranges::find(_entries, payloadType, payloadOf);
    if (entry == _entries.end())
        return refuse("can not find codec in local table.");

    const qivmme::VideoCodec codec = sendCodecOf(*entry);
    mvdLog.info("%s used codec info: CodeName = %s, PayloadType = %d, Width = %d, Height = %d, StartBr = %d, "
                "MaxBr = %d, MinBr = %d, MaxFr = %d.",
                __func__, codec.name.c_str(), type, codec.width, codec.height, codec.startBitrate, codec.maxBitrate,
                codec.minBitrate, codec.maxFrameRate);
    applyAdaptation(entry->record.pcName == H264Svc);
    if (failed(vie.codec.SetSendCodec(channel, codec, true), "set send codec.") ||
        failed(vie.codec.SetReceiveCodec(channel, codec), "set receive codec."))
        return ZOS_FAILED;

    _stream.coding.sendPayload = payloadType;
    if (useExternalCodec(type) != ZOS_OK)
        return ZOS_FAILED;
    showSendCodec(entry->record, codec);
    return ZOS_OK;
}

qivmme::VideoCodec StreamCodecs::sendCodecOf(CodecEntry& entry) {
    const CodingSettings& coding = _stream.coding;
    qivmme::VideoCodec codec = entry.engineCodec();
    if (coding.ars) {
        codec.maxBitrate = std::max(entry.record.iBitRate, coding.range.bitRateHigh) / 1000;
        codec.minBitrate = std::min(entry.record.iBitRate, coding.range.bitRateLow) / 1000;
        if (coding.range.frameRateHigh != 0)
            codec.maxFrameRate = static_cast<int>(coding.range.frameRateHigh);
    }
    if (entry.record.pcName == H264)
        describeH264(entry.record, codec.h264);
    else if (entry.record.pcName == H264Svc)
        describeSvc(entry.record, codec.svc);
    else if (entry.record.pcName == Vp8)
        codec.vp8 = {.pictureLossIndication = true, .rpsi = coding.rpsi, .concealment = coding.concealment};
    return codec;
}

void StreamCodecs::describeH264(MvdCdcCfg& record, qivmme::H264Settings& h264) {
    CodingSettings& coding = _stream.coding;
    record.smallNalu = coding.smallNalu;
    H264Opt2Codec(record, h264);
    h264.concealment = coding.concealment;
    h264.rpsi = false;
    if (!coding.concealment && coding.rpsi) {
        coding.rpsi = false;
        mvdLog.info("H264-SVC must turn off RPSI, when talk with H264");
    }
}

void StreamCodecs::describeSvc(const MvdCdcCfg& record, qivmme::SvcSettings& svc) const {
    const CodingSettings& coding = _stream.coding;
    svc.frameRateControl = coding.frameRateControl;
    svc.concealment = coding.concealment;
    svc.rpsi = coding.rpsi && !coding.concealment;
    svc.spatialLayers = record.spatialLayers;
    svc.temporalLayers = record.temporalLayers;
    svc.layoutMode = record.svcMode <= 4 ? static_cast<int>(record.svcMode) : 0;
    if (record.spatialLayers < 2)
        return;
    svc.streams = record.spatialLayers;
    for (size_t index = 0; index < record.spatialLayers; ++index) {
        const MvdSvcLayer& layer = record.layers[index];
        svc.layers[index] = {static_cast<int>(layer.width), static_cast<int>(layer.height), layer.frameRate,
                             layer.bitRate};
    }
}

/// A stream can do without any of this, so a failure is only logged.
void StreamCodecs::applyAdaptation(bool layered) const {
    const CodingSettings& coding = _stream.coding;
    qivmme::ViECodec& engine = _stream.vie.codec;
    const int channel = _stream.channel;

    // A dropped frame would upset the pattern of the temporal layers.
    const bool dropFrames = coding.frameRateControl && !layered;
    if (engine.EnableFrameDropper(channel, dropFrames) != 0)
        mvdLog.error("SetSendPayload %s frame dropper failed.", enableOrDisable(dropFrames));
    if (engine.PreferSpatialOverTemporal(channel, coding.qualityMode == 0) != 0)
        mvdLog.error("SetSendPayload set video quality mode %d failed.", coding.qualityMode);
    const bool cpuControl = coding.cpuControl && coding.cpuTarget != 0;
    if (engine.EnableCpuControl(channel, cpuControl) != 0 ||
        (cpuControl && engine.SetCpuControlTarget(channel, coding.cpuTarget, coding.cpuTarget) != 0))
        mvdLog.error("SetSendPayload set cpu load control target failed.");
    if (engine.EnableResolutionControl(channel, coding.resize) != 0)
        mvdLog.error("SetSendPayload toggle frame resize failed.");
}

int StreamCodecs::useExternalCodec(int payloadType) const {
    const std::string& name = _stream.coding.externalCodec;
    qivmme::ViEExternalCodec& engine = _stream.vie.externalCodec;
    if (name.empty())
        return ZOS_OK;
    if (failed(engine.RegisterExternalSendCodec(_stream.channel, payloadType, name), "set external send codec.",
               "SetSendPayload"))
        return ZOS_FAILED;
    return checked(engine.RegisterExternalReceiveCodec(_stream.channel, payloadType, name),
                   "set external receive codec.", "SetSendPayload");
}

void StreamCodecs::showSendCodec(const MvdCdcCfg& record, const qivmme::VideoCodec& codec) {
    const CodingSettings& coding = _stream.coding;
    _stream.show(Row::Codec, coding.externalCodec.empty() ? record.pcName : coding.externalCodec);
    _stream.show(Row::Payload, codec.payloadType);
    _stream.show(Row::Bitrate, codec.startBitrate);
    _stream.show(Row::FrameRate, codec.maxFrameRate);
    _stream.show(Row::Resolution, formatText("%dx%d", codec.width, codec.height));
    _stream.showAdaptiveRange();
    _stream.show(Row::ResolutionControl, onOff(coding.resize));
    _stream.show(Row::FrameRateControl, onOff(coding.frameRateControl));
    _stream.show(Row::CpuControl, onOff(coding.cpuControl));
    _stream.show(Row::CpuTarget, coding.cpuTarget);
    _stream.show(Row::SmallNalu, onOff(coding.smallNalu));
    _stream.show(Row::Rpsi, onOff(coding.rpsi));
    _stream.show(Row::ErrorConcealment, onOff(coding.concealment));
}

/// Switches RED off unless the engine has both of its codecs.
bool StreamCodecs::engineHasRed(const char* operation) {
    TransportSettings& transport = _stream.transport;
    if (!_catalog.engineCodec("red")) {
        mvdLog.error("%s engine not support red.", operation);
        transport.redPayload = 0;
    } else if (!_catalog.engineCodec("ulpfec")) {
        mvdLog.error("%s engine not support fec.", operation);
        transport.fecPayload = 0;
    } else {
        return true;
    }
    transport.red = false;
    return false;
}

int StreamCodecs::RedSetEnable(bool on) {
    TransportSettings& transport = _stream.transport;
    transport.red = on && !transport.reliableUdp;
    if (!transport.red)
        return ZOS_OK;
    if (transport.redPayload == 0) {
        transport.redPayload = TransportSettings::DefaultRedPayload;
        mvdLog.info("%s payload of red not set, set to default value.", __func__);
    }
    if (transport.fecPayload == 0) {
        transport.fecPayload = TransportSettings::DefaultFecPayload;
        mvdLog.info("%s payload of fec not set, set to default value.", __func__);
    }
    if (!engineHasRed(__func__))
        return ZOS_FAILED;
    if (_stream.skipsEngine())
        return ZOS_OK;
    transport.red = !failed(receiveAs("red", transport.redPayload), "set receive codec of red") &&
                    !failed(receiveAs("ulpfec", transport.fecPayload), "set receive codec of fec");
    return Zos_Result(transport.red);
}

int StreamCodecs::RedSetPayload(uint8_t redPayload, uint8_t fecPayload) {
    TransportSettings& transport = _stream.transport;
    if (redPayload == 0 || fecPayload == 0)
        return refuse("payload type should not be 0.");
    if (transport.red && !engineHasRed(__func__))
        return ZOS_FAILED;
    transport.redPayload = redPayload;
    transport.fecPayload = fecPayload;
    if (!transport.red || _stream.skipsEngine())
        return ZOS_OK;
    if (failed(receiveAs("red", redPayload), "set receive codec of red") ||
        failed(receiveAs("ulpfec", fecPayload), "set receive codec of red")) {
        transport.redPayload = transport.fecPayload = 0;
        return ZOS_FAILED;
    }
    return ZOS_OK;
}

} // namespace rtc::mvd
