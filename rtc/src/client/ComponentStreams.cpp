#include "rtc/src/client/ComponentStreams.h"

#include "rtc/mdm/Mdm.h"
#include "rtc/mvc/Mvc.h"
#include "rtc/mvd/Mvd.h"
#include "rtc/src/client/Results.h"
#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/client/rtmp/FlvPacker.h"

namespace vyx {
namespace {

constexpr uint32_t StrongEchoSuppression = 2;
/// The header extension that carries the picture's orientation, and its element id.
constexpr uint32_t OrientationExtension = 2;
constexpr uint32_t OrientationElement = 13;
constexpr float SourcesAspect = -1;

constexpr uint32_t PushAudioPayloadType = 111;
constexpr uint32_t PushAudioFrameMs = 32;
constexpr uint32_t PushKeyIntervalMs = 5000;
constexpr uint32_t Mp4File = 15;
constexpr uint32_t MixedSound = 2;

/// The room's session repairs loss and finds the rate, so the stream's own means for that are off.
void leaveFeedbackToTheRoom(Results& results, StreamId stream, const VideoProfile& codec) {
    results << Mvd_TptEnableNack(stream, false) << Mvd_RedSetEnable(stream, codec.fec)
            << Mvd_SetFECFixedProtection(stream, codec.fec, 0)
            << Mvd_RedSetPayload(stream, codec.redPayloadType, codec.fecPayloadType) << Mvd_TptEnableRpsi(stream, false)
            << Mvd_ArsSetEnable(stream, false) << Mvd_ArsEnableResize(stream, false)
            << Mvd_ArsEnableFrCtrl(stream, false) << Mvd_ArsEnableBem(stream, true)
            << Mvd_TptEnableKeyReqNotify(stream, true) << Mvd_RtcpEnable(stream, false)
            << Mvd_TptEnableFir(stream, false);
}

/// Gives the payload type that the stream has taken.
uint32_t setVideoCodec(Results& results, StreamId stream, const VideoProfile& codec, const VideoLayersProfile& layers) {
    const SpatialLayer& top = layers.layers[layers.spatialLayers - 1];
    MvdCdcCfg config;
    results << Mvd_GetCdc(stream, codec.codec, config);
    config.iPayload = codec.payloadType;
    config.iBitRate = layers.totalBitrate;
    config.iFrameRate = uint32_t(top.frameRate);
    config.iXRes = int32_t(top.width);
    config.iYRes = int32_t(top.height);
    if (config.pcName == "H264-SVC") {
        config.temporalLayers = layers.temporalLayers;
        config.spatialLayers = layers.spatialLayers;
        for (int i = 0; i < layers.spatialLayers; ++i) {
            const SpatialLayer& layer = layers.layers[i];
            config.layers[i] = {layer.width, layer.height, layer.frameRate, layer.bitrate};
        }
    }
    results << Mvd_SetCdc(stream, config) << Mvd_GetCdc(stream, codec.codec, config);
    log(LogDetail, "Mvd_SetCdc:iPayload=%d, pcName=%s, iBitRate=%d, iFrameRate=%d, iXRes=%d, iYRes=%d", config.iPayload,
        config.pcName.c_str(), config.iBitRate, config.iFrameRate, config.iXRes, config.iYRes);
    return config.iPayload;
}

void prepareSending(Results& results, StreamId stream, uint32_t payloadType, AdaptiveAspect aspect,
                    uint32_t keyIntervalMs = 0) {
    results << Mvd_TptEnableTmmbr(stream, false) << Mvd_TptSetKeyInterval(stream, keyIntervalMs)
            << Mvd_EnableAdaptiveAspect(stream, aspect.enabled, aspect.ratio) << Mvd_SetSendPayload(stream, payloadType)
            << Mvd_TptSetMtu(stream, rtc::qod::MaxOwnPayload);
}

void nameForRendering(Results& results, StreamId stream, const std::string& renderId) {
    log(LogDetail, "attach video render:%d %s", stream, renderId.c_str());
    results << Mvd_SetUniqueName(stream, renderId);
}

OpenedStream startVideo(Results results, StreamId stream, const char* failure) {
    results << Mvd_RtpSetExt(stream, OrientationExtension, OrientationElement) << Mvd_ProcStart(stream);
    if (!results.failed())
        return {stream};
    Mvd_Close(stream);
    return {.failure = failure};
}

void setAudioCodec(Results& results, StreamId stream, const AudioProfile& audio) {
    MvcCdcCfg config;
    results << Mvc_TptEnableNack(stream, false) << Mvc_ArsEnable(stream, false)
            << Mvc_GetCdc(stream, audio.codec, config);
    config.payloadType = audio.payloadType;
    config.packetTime = audio.packetTimeMs;
    config.bitRate = audio.kbps * 1000;
    results << Mvc_SetCdc(stream, config) << Mvc_SetSendPayload(stream, config.payloadType)
            << Mvc_RedEnable(stream, false, audio.redPayloadType) << Mvc_RtcpEnable(stream, false);
}

/// The device's own suppression of an echo that isn't known yet would let whoever comes in hear his first words.
OpenedStream finishAudio(Results results, StreamId stream, const char* failure) {
    results << Mdm_ApplyAudioParms(nullptr, stream) << Mvc_DspSetAecInitSuppMode(StrongEchoSuppression)
            << Mvc_DspSetAgcEnable(false);
    if (!results.failed())
        return {stream};
    Mvc_Close(stream);
    return {.failure = failure};
}

} // namespace

OpenedStream ComponentStreams::openAudio(const std::string& actorId, bool own, const MediaProfile& profile,
                                         PacketSink sink) {
    StreamId stream = 0;
    if (Mvc_OpenEL(std::move(sink), false, stream) != ZOS_OK)
        return {.failure = "Mvc_OpenEL failed"};
    if (Mvc_IndicateAudioLevel(stream, true, false, 0) != ZOS_OK) {
        Mvc_Close(stream);
        return {.failure = "Mvc_IndicateAudioLevel failed"};
    }
    Results results;
    setAudioCodec(results, stream, profile.getAudioProfile());
    log(LogDetail, "createAudioChannel[%s] iStreamId=%d", actorId.c_str(), stream);
    if (own)
        results << Mvc_SetPlay(stream, false) << Mvc_SetRecv(stream, true) << Mvc_DspSetAnrMode(MVC_ANR_HIGH)
                << Mvc_DspSetAnrEnable(true);
    else
        results << Mvc_SetSend(stream, false) << Mvc_SetRec(stream, false) << Mvc_SetPlay(stream, true)
                << Mvc_SetRecv(stream, true);
    return finishAudio(results, stream, "createAudioChannel failed");
}

OpenedStream ComponentStreams::openCamera(const std::string& actorId, bool own, const MediaProfile& profile,
                                          AdaptiveAspect aspect, PacketSink sink) {
    StreamId stream = 0;
    if (Mvd_OpenEL(std::move(sink), false, stream) != ZOS_OK)
        return {.failure = "Mvd_OpenEL failed"};
    const VideoProfile& codec = profile.getVideoProfile(VideoKind::Camera);
    log(LogDetail, "createVideoChannel[%s] iStreamId=%d, enableFEC=%d", actorId.c_str(), stream, codec.fec);
    Results results;
    leaveFeedbackToTheRoom(results, stream, codec);
    const uint32_t payloadType = setVideoCodec(results, stream, codec, profile.getVideoLayersProfile());
    if (own)
        prepareSending(results, stream, payloadType, aspect);
    else // With NACK on, the stream waits for the packets that the room's session has asked for again.
        results << Mvd_TptEnableTmmbr(stream, true) << Mvd_TptEnableFir(stream, true) << Mvd_TptSetSend(stream, false)
                << Mvd_SetSendPayload(stream, payloadType) << Mvd_TptEnableNack(stream, true);
    nameForRendering(results, stream, actorId);
    return startVideo(results, stream, "createVideoChannel failed");
}

OpenedStream ComponentStreams::openScreen(const std::string& roomId, const MediaProfile& profile, PacketSink sink) {
    StreamId stream = 0;
    if (Mvd_OpenEL(std::move(sink), false, stream) != ZOS_OK)
        return {.failure = "Mvd_OpenEL failed"};
    // The screen has layers of its own, but the camera's codec and payload types.
    const VideoProfile& codec = profile.getVideoProfile(VideoKind::Camera);
    log(LogDetail, "createScreenShareChannel iStreamId=%d, enableFEC=%d", stream, codec.fec);
    Results results;
    leaveFeedbackToTheRoom(results, stream, codec);
    const uint32_t payloadType = setVideoCodec(results, stream, codec, profile.getScreenLayersProfile());
    prepareSending(results, stream, payloadType, {true, SourcesAspect});
    nameForRendering(results, stream, roomId);
    return startVideo(results, stream, "createScreenShareChannel failed");
}

OpenedStream ComponentStreams::openPushAudio(const MediaProfile& profile, CodedSink sink) {
    StreamId stream = 0;
    const auto send = [sink](StreamId, rtc::ByteSpan frame, uint32_t timestamp) {
        return sink(frame, timestamp, true);
    };
    if (Mvc_OpenEN(send, false, stream) != ZOS_OK)
        return {.failure = "Mvc_OpenEN failed"};
    Results results;
    MvcCdcCfg config;
    results << Mvc_ArsEnable(stream, false) << Mvc_GetCdc(stream, "AAC", config);
    config.payloadType = PushAudioPayloadType;
    config.clockRate = PushMetadata().audioSampleRate;
    config.packetTime = PushAudioFrameMs;
    config.bitRate = PushMetadata().audioKbps * 1000;
    results << Mvc_SetCdc(stream, config) << Mvc_SetSendPayload(stream, PushAudioPayloadType)
            << Mvc_RedEnable(stream, false, profile.getAudioProfile().redPayloadType) << Mvc_RtcpEnable(stream, false)
            << Mvc_SetPlay(stream, true) << Mvc_SetRec(stream, true) << Mvc_SetSend(stream, true)
            << Mvc_SetRecv(stream, true) << Mvc_DspSetAnrMode(MVC_ANR_HIGH) << Mvc_DspSetAnrEnable(true);
    // Callers know the failure of either push stream by this text.
    return finishAudio(results, stream, "createRtmpVideoSendChannel failed");
}

OpenedStream ComponentStreams::openPushVideo(const MediaProfile& profile, const DeliverLayersProfile& picture, int mode,
                                             CodedSink sink) {
    StreamId stream = 0;
    const auto send = [sink](StreamId, rtc::ByteSpan unit, uint32_t timestamp, bool endsFrame) {
        return sink(unit, timestamp, endsFrame);
    };
    if (Mvd_OpenEN(send, false, stream) != ZOS_OK)
        return {.failure = "Mvd_OpenEN failed"};
    const VideoProfile& codec = profile.getVideoProfile(VideoKind::Camera);
    log(LogDetail, "createRtmpVideoSendChannel iStreamId=%d, enableFEC=%d", stream, codec.fec);
    Results results;
    leaveFeedbackToTheRoom(results, stream, codec);
    MvdCdcCfg config;
    results << Mvd_GetCdc(stream, "H264-SVC", config);
    config.iBitRate = picture.kbps * 1000;
    config.iFrameRate = uint32_t(picture.frameRate);
    config.iXRes = int32_t(picture.width);
    config.iYRes = int32_t(picture.height);
    config.svcMode = mode == 2 || mode == 3 ? mode + 1 : 2;
    config.temporalLayers = 4;
    config.spatialLayers = 1;
    config.layers[0] = {picture.width, picture.height, picture.frameRate, config.iBitRate};
    results << Mvd_SetCdc(stream, config) << Mvd_SetEncoderSendLevel(stream, false, UINT32_MAX);
    prepareSending(results, stream, config.iPayload, {.enabled = false}, PushKeyIntervalMs);
    return startVideo(results, stream, "createRtmpVideoSendChannel failed");
}

void ComponentStreams::closeAudio(StreamId stream) {
    Mvc_Close(stream);
}

void ComponentStreams::closeVideo(StreamId stream) {
    Mvd_Close(stream);
}

void ComponentStreams::receiveAudio(StreamId stream, rtc::ByteSpan packet) {
    Mvc_TptRecvData(stream, packet);
}

void ComponentStreams::receiveVideo(StreamId stream, rtc::ByteSpan packet) {
    Mvd_TptRecvData(stream, packet);
}

int ComponentStreams::setAudioSending(StreamId stream, bool on) {
    return Mvc_SetSend(stream, on) | Mvc_SetRec(stream, on);
}

int ComponentStreams::sendSoundFile(StreamId stream, const std::string& path) {
    static_assert(AllStreams == MVC_STREAM_ALL);
    return path.empty() ? Mvc_SndSendStop(stream) : Mvc_SndSendStartX(stream, path, soundFileType(path), 0, true, true);
}

int ComponentStreams::setAudioFec(StreamId stream, bool on) {
    return Mvc_FecEnable(stream, on);
}

int ComponentStreams::setVideoSending(StreamId stream, bool on) {
    return Mvd_TptSetSend(stream, on);
}

int ComponentStreams::setCapture(StreamId stream, const std::string& captureId) {
    return captureId.empty() ? Mvd_CaptureDetach(stream) : Mvd_CaptureAttach(stream, captureId);
}

int ComponentStreams::setAdaptiveAspect(StreamId stream, AdaptiveAspect aspect) {
    return Mvd_EnableAdaptiveAspect(stream, aspect.enabled, aspect.ratio);
}

void ComponentStreams::setEncoderLevels(StreamId stream, bool keyFrame, const LayerLevels& levels) {
    Mvd_SetEncoderSendLevel(stream, keyFrame, levels[0] | levels[1] << 8 | levels[2] << 16 | levels[3] << 24);
}

void ComponentStreams::sendKeyFrame(StreamId stream) {
    Mvd_TptSendKeyFrame(stream);
}

int ComponentStreams::setVideoFec(StreamId stream, int percent) {
    return Mvd_SetFECFixedProtection(stream, true, percent * 255 / 100);
}

void ComponentStreams::setRoundTrip(StreamId stream, uint32_t ms) {
    Mvd_SetExternalRtt(stream, ms);
}

void ComponentStreams::attachRelay(StreamId to, StreamId from, VideoKind kind) {
    Mvd_RelayAttach(to, from, kind == VideoKind::Camera ? MVD_RELAY_TILE : MVD_RELAY_MAIN);
}

void ComponentStreams::detachRelay(StreamId to, StreamId from) {
    Mvd_RelayDetach(to, from);
}

int ComponentStreams::startRecording(StreamId stream, const std::string& path, const DeliverLayersProfile& picture,
                                     bool withSound) {
    return Mvd_FileRecSendStart(stream, path, Mp4File, picture.width, picture.height, withSound ? MixedSound : 0);
}

void ComponentStreams::stopRecording(StreamId stream) {
    Mvd_FileRecSendStop(stream);
}

int ComponentStreams::startSoundRecording(const std::string& path) {
    return Mvc_RecPlayStart(MVC_STREAM_ALL, path, MVC_FILE_AAC);
}

void ComponentStreams::stopSoundRecording() {
    Mvc_RecPlayStop(MVC_STREAM_ALL);
}

std::optional<std::string> ComponentStreams::audioStatistics(StreamId stream, Statistics which) {
    if (which == Statistics::Config)
        return Mvc_GetConfigStats(stream);
    return which == Statistics::Sent ? Mvc_GetSentStats(stream) : Mvc_GetRecvStats(stream);
}

std::optional<std::string> ComponentStreams::videoStatistics(StreamId stream, Statistics which) {
    if (which == Statistics::Config)
        return Mvd_GetConfigStats(stream);
    return which == Statistics::Sent ? Mvd_GetSentStats(stream) : Mvd_GetRecvStats(stream);
}

void ComponentStreams::addVideoListener(const void* key, std::function<void(const VideoEvent&)> listener) {
    const auto translate = [listener = std::move(listener)](const MvdEvnt& event) {
        const VideoEvent::Type type = event.id == MVD_EVNT_CAPTURE_RATE       ? VideoEvent::CaptureRate
                                      : event.id == MVD_EVNT_KEY_FRAME_WANTED ? VideoEvent::KeyFrameWanted
                                                                              : VideoEvent::RenderRate;
        listener({type, event.streamId, event.value});
    };
    Mvd_EvntAddCallback(key, translate,
                        Mvd_EvntBit(MVD_EVNT_CAPTURE_RATE) | Mvd_EvntBit(MVD_EVNT_KEY_FRAME_WANTED) |
                            Mvd_EvntBit(MVD_EVNT_RENDER_RATE));
}

void ComponentStreams::removeVideoListener(const void* key) {
    Mvd_EvntRemoveCallback(key);
}

uint32_t soundFileType(std::string_view path) {
    if (path.ends_with(".pcm"))
        return MVC_FILE_PCM;
    if (path.ends_with(".wav"))
        return MVC_FILE_WAV;
    // To the engine this type means any compressed file, whose header names the codec.
    return path.ends_with(".ilbc") || path.ends_with(".amr") || path.ends_with(".opus") ? uint32_t(MVC_FILE_ILBC) : 0;
}

} // namespace vyx
