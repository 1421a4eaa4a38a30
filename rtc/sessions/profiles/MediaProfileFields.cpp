// Where the media profile's settings stand in the file.

#include "rtc/sessions/profiles/MediaProfile.h"
#include "rtc/src/toolbox/Text.h"

namespace rtc {
namespace {

using Fields = std::vector<ProfileField>;

template <class Item>
std::vector<Item> operator+(std::vector<Item> first, const std::vector<Item>& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

Fields fieldsOf(PortRange& ports) {
    return {{"Min", &ports.min}, {"Max", &ports.max}};
}

Fields fieldsOf(HeaderExtensionUse& use) {
    return {{"Send", &use.send}, {"Receive", &use.receive}, {"ID", &use.id}};
}

Fields fieldsOf(BitrateRange& range) {
    return {{"MinBitrate", &range.min}, {"MaxBitrate", &range.max}, {"StartBitrate", &range.start}};
}

Fields fieldsOf(AudioStage& stage) {
    return {{"On", &stage.on}, {"Mode", &stage.mode}};
}

Fields gainControl(AudioStage& stage) {
    return fieldsOf(stage) + Fields{{"target", &stage.target}};
}

Fields payloadFormat(CodecSlot& slot) {
    return {{"On", &slot.on}, {"Name", &slot.name}, {"Payload", &slot.payload}};
}

Fields videoCodec(CodecSlot& slot) {
    return payloadFormat(slot) + Fields{{"Bitrate", &slot.bitrate}};
}

Fields voiceCodec(CodecSlot& slot) {
    return videoCodec(slot) + Fields{{"SamplingRate", &slot.samplingRate}};
}

/// What the file keeps of that codec alone.
Fields parameters(const std::string& name, VoiceCodecSlot& slot) {
    if (name == "G729")
        return {{"annexb", &slot.annexB}};
    if (name == "AMR" || name == "AMR-WB")
        return {{"opt", &slot.modeSet},
                {"align", &slot.octetAligned},
                {"ModeChangePeriod", &slot.modeChangePeriod},
                {"ModeChangeCapability", &slot.modeChangeCapability}};
    if (name == "opus")
        return {{"MaxPlaybackRate", &slot.maxPlaybackRate}, {"MaxCaptureRate", &slot.maxCaptureRate}};
    return {};
}

ProfileTable videoEngine(VideoSettings& video) {
    RateControlSettings& rate = video.rateControl;
    return {
        {"MEDIA/VideoEngine",
         {{"UseFIR", &video.useFir},
          {"FIRByInfo", &video.firByInfo},
          {"VP8RPSI", &video.vp8Rpsi},
          {"H264SmallNALU", &video.smallNalu},
          {"KeyFrameInterval", &video.keyFrameInterval},
          {"FreezeOnPackageLoss", &video.freezeOnLoss},
          {"SymmetricalNegotiation", &video.symmetricalNegotiation},
          {"UseREDFEC", &video.useRedFec},
          {"BandwidthEffective", &video.bandwidthEffective},
          {"BandwidthDownBps", &video.bandwidthDown},
          {"BandwidthUpBps", &video.bandwidthUp}}},
        {"MEDIA/VideoEngine/CVO", fieldsOf(video.orientation)},
        {"MEDIA/VideoEngine/PictureID", fieldsOf(video.pictureId)},
        {"MEDIA/VideoEngine/Common",
         {{"Bitrate", &video.bitrate},
          {"Framerate", &video.frameRate},
          {"ResolutionX", &video.width},
          {"ResolutionY", &video.height}}},
        {"MEDIA/VideoEngine/RTCP",
         {{"NACK", &video.nack},
          {"TMMBR", &video.tmmbr},
          {"PortMultiplex", &video.rtcpMux},
          {"NACKLowRtt", &video.nackLowRtt},
          {"NACKHighRtt", &video.nackHighRtt}}},
        {"MEDIA/VideoEngine/AutoControl",
         {{"ARS", &rate.on},
          {"ARSMode", &rate.mode},
          {"ARSFixBitrate", &rate.fixedBitrate},
          {"MaxBitrate", &rate.maxBitrate},
          {"MinBitrate", &rate.minBitrate},
          {"MaxFramerate", &rate.maxFrameRate},
          {"MinFramerate", &rate.minFrameRate},
          {"ResolutionControl", &rate.resolutionControl},
          {"FramerateControl", &rate.frameRateControl},
          {"CPUControl", &rate.cpuControl},
          {"CPUControlTarget", &rate.cpuTarget}}},
        {"MEDIA/VideoEngine", {{"CaptureDevice", &video.captureDevice}, {"CaptureDeviceID", &video.captureDeviceId}}},
    };
}

ProfileTable voiceEngine(VoiceSettings& voice) {
    return {
        {"MEDIA/VoiceEngine",
         {{"JitterBufferDelay", &voice.jitterBufferDelay},
          {"JitterBufferMaxSize", &voice.jitterBufferMaxSize},
          {"PacketTime", &voice.packetTime},
          {"MaxPacketTime", &voice.maxPacketTime},
          {"RTPBreakTime", &voice.rtpBreakTime},
          {"SpeakerVolume", &voice.speakerVolume},
          {"NACK", &voice.nack},
          {"RTCPPortMultiplex", &voice.rtcpMux}}},
        {"MEDIA/VoiceEngine/AEC", fieldsOf(voice.aec)},
        {"MEDIA/VoiceEngine/VAD", fieldsOf(voice.vad)},
        {"MEDIA/VoiceEngine/ANR", fieldsOf(voice.anr)},
        {"MEDIA/VoiceEngine/RXANR", fieldsOf(voice.receiveAnr)},
        {"MEDIA/VoiceEngine/AGC", gainControl(voice.agc)},
        {"MEDIA/VoiceEngine/RXAGC", gainControl(voice.receiveAgc)},
        {"MEDIA/VoiceEngine/RED", {{"On", &voice.red}}},
        {"MEDIA/VoiceEngine", {{"InputDevice", &voice.inputDevice}, {"OutputDevice", &voice.outputDevice}}},
    };
}

/// Their elements are in capitals and without hyphens.
ProfileTable voiceCodecs(VoiceSettings& voice) {
    ProfileTable table;
    for (auto& [name, slot] : voice.codecs) {
        std::string element = toUpper(name);
        std::erase(element, '-');
        table.push_back({"MEDIA/CODEC/" + element, voiceCodec(slot) + parameters(name, slot)});
    }
    return table;
}

ProfileTable otherCodecs(VoiceSettings& voice, VideoSettings& video) {
    return {
        {"MEDIA/CODEC/ARED", payloadFormat(voice.redSlot)},
        {"MEDIA/CODEC/H263", videoCodec(video.h263)},
        {"MEDIA/CODEC/H264", videoCodec(video.h264) + Fields{{"Profile", &video.h264.profile},
                                                             {"Constraint", &video.h264.constraint},
                                                             {"Level", &video.h264.level}}},
        {"MEDIA/CODEC/VP8", videoCodec(video.vp8)},
        {"MEDIA/CODEC/FEC", payloadFormat(video.fecSlot)},
        {"MEDIA/CODEC/RED", payloadFormat(video.redSlot)},
    };
}

} // namespace

ProfileTable MediaProfile::userFields() {
    return {{"MEDIA", {{"MTU", &mtu}}}};
}

ProfileTable MediaProfile::systemFields() {
    const ProfileTable transport{
        {"TPT", {{"RUDP", &reliableUdp}}},
        {"RTP/AudioPort", fieldsOf(voice.ports)},
        {"RTP/VideoPort", fieldsOf(video.ports)},
        {"RTP/SRTP",
         {{"CryptoType", &srtp.cryptoType},
          {"AuthenticatedSRTP", &srtp.authenticatesRtp},
          {"EncryptedSRTP", &srtp.encryptsRtp},
          {"EncryptedSRTCP", &srtp.encryptsRtcp}}},
        {"MEDIA", {{"MediaDeviceManagetment", &managesDevices}}},
    };
    const ProfileTable networks{
        {"NET/LAN", fieldsOf(lan)}, {"NET/WIFI", fieldsOf(wifi)}, {"NET/Mobile3G", fieldsOf(mobile)}};
    const ProfileTable rest{
        {"MEDIA/NAT/ICE", {{"Nomination", &ice.nomination}}},
        {"MEDIA/NAT/ICE/Preference",
         {{"Host", &ice.host},
          {"ServerReflexive", &ice.serverReflexive},
          {"PeerReflexive", &ice.peerReflexive},
          {"Relay", &ice.relay}}},
        {"MEDIA/DTMF", {{"Payload", &voice.dtmfPayload}}},
    };
    return transport + videoEngine(video) + networks + voiceEngine(voice) + voiceCodecs(voice) +
           otherCodecs(voice, video) + rest;
}

} // namespace rtc
