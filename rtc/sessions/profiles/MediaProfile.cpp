#include "rtc/sessions/profiles/MediaProfile.h"

#include "rtc/mme/MmeProvision.h"
#include "rtc/mvc/Mvc.h"
#include "rtc/mvd/Mvd.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/profiles/Msp.h"

#include <algorithm>
#include <map>

namespace rtc {
namespace {

constexpr uint32_t VoiceRedPayload = 114;
constexpr uint32_t VideoRedPayload = 124;
constexpr uint32_t FecPayload = 123;
constexpr uint32_t OpusSamplingRate = 48000;

uint32_t configured(const std::string& key) {
    return uint32_t(Mme_CfgGetUint(key));
}

AudioStage configuredStage(const std::string& prefix) {
    return {Mme_CfgGetBool(prefix + ".enable"), uint8_t(Mme_CfgValueId(prefix + ".mode"))};
}

AudioStage configuredGainControl(const std::string& prefix) {
    AudioStage stage = configuredStage(prefix);
    stage.target = uint8_t(configured(prefix + ".target"));
    return stage;
}

/// From 20 for a target of 0 dBov down to 0 for -31 dBov.
uint32_t volumeOfTarget(uint32_t target) {
    return target <= 32 ? 20 - 20 * target / 31 : 0;
}

void configure(VoiceSettings& voice) {
    voice.aec = configuredStage("audio.aec");
    voice.vad = configuredStage("audio.vad");
    voice.anr = configuredStage("audio.anr");
    voice.receiveAnr = configuredStage("audio.rx_anr");
    voice.agc = configuredGainControl("audio.agc");
    voice.receiveAgc = configuredGainControl("audio.rx_agc");
    voice.speakerVolume = voice.receiveAgc.on ? volumeOfTarget(voice.receiveAgc.target) : configured("audio.spk.scale");
    voice.nack = Mme_CfgGetBool("audio.nack");
    voice.rtcpMux = configured("audio.rtcp.mux") != 0;
    voice.red = Mme_CfgGetBool("audio.red");
}

void configure(VideoSettings& video) {
    video.useFir = Mme_CfgGetBool("video.fir");
    video.vp8Rpsi = Mme_CfgGetBool("video.ref.pic.sel");
    video.smallNalu = Mme_CfgGetBool("video.small_nalu");
    video.keyFrameInterval = configured("video.key.interval");
    video.freezeOnLoss = !Mme_CfgGetBool("video.error.conceal");
    video.useRedFec = Mme_CfgGetBool("video.red");
    video.bandwidthEffective = Mme_CfgGetBool("video.ars.bem");
    video.bitrate = configured("video.ars.br.start");
    video.frameRate = configured("nego.recv.fr");
    video.width = configured("nego.recv.width");
    video.height = configured("nego.recv.height");
    video.nack = Mme_CfgGetBool("video.nack");
    video.tmmbr = Mme_CfgGetBool("video.tmmbr");
    video.rtcpMux = Mme_CfgGetBool("video.rtcp.mux");
    video.nackLowRtt = configured("video.nack.low.rtt");
    video.rateControl = {.on = Mme_CfgGetBool("video.ars"),
                         .mode = uint8_t(Mme_CfgValueId("video.ars.mode")),
                         .maxBitrate = configured("video.ars.br.max"),
                         .minBitrate = configured("video.ars.br.min"),
                         .maxFrameRate = configured("video.ars.fr.max"),
                         .minFrameRate = configured("video.ars.fr.min"),
                         .resolutionControl = Mme_CfgGetBool("video.ars.resize"),
                         .frameRateControl = Mme_CfgGetBool("video.ars.fr.ctrl"),
                         .cpuControl = Mme_CfgGetBool("video.ars.cpu.ctrl"),
                         .cpuTarget = configured("video.ars.cpu.ctrl.target")};
}

/// Fills the slots of the codecs that the engine `offers`, switches the others off, and gives the names of the former.
std::vector<std::string> fillSlots(const std::map<std::string, CodecSlot*>& slots, const std::vector<CodecSlot>& offers,
                                   bool refill) {
    std::vector<std::string> names;
    for (const CodecSlot& offer : offers) {
        const auto slot = slots.find(offer.name);
        if (slot == slots.end() || std::ranges::count(names, offer.name))
            continue;
        names.push_back(offer.name);
        if (refill || slot->second->name != offer.name)
            *slot->second = offer;
    }
    for (const auto& [name, slot] : slots)
        slot->on = slot->on && std::ranges::count(names, name);
    return names;
}

void validateAudioDevice(std::string& stored, int (*count)(uint32_t&), int (*enumerate)(uint32_t, std::string&),
                         int (*current)(std::string&)) {
    // That one is always listed, and each look at the list opens the sound system, which would hold up the login.
    if (stored == DefaultDevice)
        return;
    uint32_t devices = 0;
    count(devices);
    std::string name;
    for (uint32_t index = 0; index < devices; ++index) {
        if (enumerate(index, name) == ZOS_OK && name == stored)
            return;
    }
    if (current(name) == ZOS_OK)
        stored = name;
}

/// The device layer's cameras have such names and ids, and it lists both or none. So only another camera, or none yet,
/// needs a look, which opens the machine's video devices and would hold up the login.
bool isKnownCamera(const std::string& text) {
    return text.find("front") != text.npos || text.find("back") != text.npos;
}

} // namespace

MediaProfile::MediaProfile() {
    voiceBorn = validateVoice(true);
    if (voiceBorn)
        configure(voice);
    else
        mnpLog.error("BornMvc valid.");
    if (validateVideo(true))
        configure(video);
    else
        mnpLog.error("BornMvd valid.");
}

void MediaProfile::validate() {
    validateVoice(false);
    validateVideo(false);
}

bool MediaProfile::validateVoice(bool refill) {
    std::vector<MvcCdcCfg> codecs;
    if (Mvc_GetSuptCdc(codecs) != ZOS_OK) {
        mnpLog.error("ValidMvc get support codecs.");
        return false;
    }
    std::map<std::string, CodecSlot*> slots;
    for (auto& [name, slot] : voice.codecs) {
        slots[name] = &slot;
        // An engine that has G.729 has its Annex B too.
        if (refill || slot.name != name)
            slot.annexB = name == "G729";
    }
    std::vector<CodecSlot> offers;
    for (const MvcCdcCfg& codec : codecs) {
        const uint32_t samplingRate = codec.name == "opus" ? OpusSamplingRate : codec.clockRate;
        offers.push_back({true, codec.name, codec.payloadType, codec.bitRate, samplingRate});
        if (codec.name == "telephone-event" && (refill || voice.dtmfPayload == 0))
            voice.dtmfPayload = codec.payloadType;
    }
    voice.codecNames = fillSlots(slots, offers, refill);
    if (voice.redSlot.name.empty() && Mme_CfgGetBool("audio.red"))
        voice.redSlot = {true, "red", VoiceRedPayload};
    validateAudioDevices();
    return true;
}

void MediaProfile::validateAudioDevices() {
    validateAudioDevice(voice.inputDevice, Mvc_DevGetInputCount, Mvc_DevEnumInput, Mvc_DevGetInput);
    validateAudioDevice(voice.outputDevice, Mvc_DevGetOutputCount, Mvc_DevEnumOutput, Mvc_DevGetOutput);
}

bool MediaProfile::validateVideo(bool refill) {
    std::vector<MvdCdcCfg> codecs;
    if (Mvd_GetSuptCdc(codecs) != ZOS_OK) {
        mnpLog.error("ValidMvd get support codecs.");
        return false;
    }
    std::vector<CodecSlot> offers;
    for (const MvdCdcCfg& codec : codecs)
        offers.push_back({true, codec.pcName, codec.iPayload, codec.iBitRate});
    video.codecNames =
        fillSlots({{"H263", &video.h263}, {"H264", &video.h264}, {"VP8", &video.vp8}, {"H264-SVC", &video.h264Svc}},
                  offers, refill);
    if (video.redSlot.name.empty() && Mme_CfgGetBool("video.red")) {
        video.redSlot = {true, "red", VideoRedPayload};
        video.fecSlot = {true, "ulpfec", FecPayload};
    }
    if (MvdCaptureDevice camera; !isKnownCamera(video.captureDeviceId) && Mvd_DevGetCapture(camera) == ZOS_OK) {
        video.captureDevice = camera.name;
        video.captureDeviceId = camera.id;
    }
    return true;
}

void MediaProfile::onChange(std::string_view change) {
    if (change == MSP_NEW_BORN || change == "mnp_media_parm")
        applySettings();
    else if (change == "mnp_qos_parm")
        applySwitches();
}

void MediaProfile::applySwitches() const {
    Mvc_DspSetAecEnable(voice.aec.on);
    Mvc_DspSetAgcEnable(voice.agc.on);
    Mvc_DspSetAnrEnable(voice.anr.on);
}

void MediaProfile::applySettings() {
    applySwitches();
    Mvc_DspSetAecMode(voice.aec.mode);
    Mvc_DspSetAgcMode(voice.agc.mode);
    Mvc_DspSetAgcTgt(voice.agc.target);
    Mvc_DspSetAnrMode(voice.anr.mode);
    Mvc_RtpSetBreakTimeLen(voice.rtpBreakTime);
    if (MvdCaptureDevice camera; !isKnownCamera(video.captureDevice) && Mvd_DevGetCapture(camera) == ZOS_OK)
        video.captureDevice = camera.name;
    validateAudioDevices();
}

} // namespace rtc

int Mnp_DbInit() {
    return Msp_AttachComp(std::make_unique<rtc::MediaProfile>());
}

void Mnp_DbDestroy() {
    Msp_DetachComp(rtc::MediaProfile::Name);
}

rtc::MediaSettings* Mnp_DbLocate() {
    return Msp_DbLocate<rtc::MediaProfile>();
}
