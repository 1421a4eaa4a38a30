#include "rtc/src/client/room/media/RoomAdaptation.h"

#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/client/signalling/Events.h"
#include "rtc/src/toolbox/ByteReader.h"

#include <utility>

namespace vyx {
namespace {

using namespace rtc::qod;

/// Viewers ask once a second, and a request may be quicker on its way than the one before.
constexpr int64_t KeyFrameIntervalMs = 950;
constexpr size_t QualityItemSize = 8;

uint32_t minusOrZero(uint64_t rate, uint64_t taken) {
    return rate > taken ? rate - taken : 0;
}

} // namespace

RoomAdaptation::RoomAdaptation(RoomState& state, RoomChannels& channels, QodQodcImpl& session)
    : _state(state), _channels(channels), _session(session), _bitrateControl(state.profile()->config().bitrateControl) {
}

void RoomAdaptation::OnKeyFrameRequest(uint16_t targetIndex, PacketType streamType) {
    if (targetIndex != _state.ownIndex() || (streamType != PacketType::Camera && streamType != PacketType::Screen))
        return;
    const auto kind = VideoKind(streamType);
    const StreamId stream = _channels.videoStream(kind);
    if (stream && source(kind).sinceKeyFrame.restartAfter(KeyFrameIntervalMs))
        _state.services.streams.sendKeyFrame(stream);
}

void RoomAdaptation::OnReceivedSvcLevelRequset(uint16_t toIndex, uint16_t appType, const LayerLevels& levels,
                                               bool needFIR) {
    if (toIndex != _state.ownIndex())
        return;
    const VideoKind kind = appType == kWADVideo ? VideoKind::Camera : VideoKind::Screen;
    if (needFIR)
        log(LogDetail, "[Room::OnReceivedSvcLevelRequset]appType=%s, temporalLevels=[%u|%u|%u|%u]",
            kind == VideoKind::Camera ? "kWADVideo" : "kWADSCREEN", levels[0], levels[1], levels[2], levels[3]);
    // By the profile and not by the stream: the request may overtake the message that opens the stream.
    source(kind).wanted = levelsWithin(_state.profile()->getLayersProfile(kind), levels);
    updateRequiredUpload();
    if (kind == VideoKind::Camera)
        selectVideoLevels(needFIR);
    else
        selectScreenLevels(needFIR);
}

void RoomAdaptation::OnBitrate(BitrateKind kind, uint32_t bps) {
    if (kind == BitrateKind::UploadTarget)
        recomputeBudget(bps);
    else
        downBitrate = bps;
}

void RoomAdaptation::updateRequiredUpload() {
    const auto profile = _state.profile();
    uint64_t required = 2 * uint64_t(profile->getAudioBitrate());
    for (const VideoKind kind : {VideoKind::Camera, VideoKind::Screen})
        if (_channels.videoStream(kind))
            required += requiredRate(profile->getLayersProfile(kind), source(kind).wanted);
    _session.SetRequiredUploadBitrate(std::min<uint64_t>(required, UINT32_MAX));
}

void RoomAdaptation::recomputeBudget(uint32_t upload) {
    upBitrate = upload;
    const ActorList::ActorPtr own = _state.ownActor();
    const uint64_t audio = own && own->sendsAudio() ? _state.profile()->getAudioBitrate() : 0;
    _videoBudget = lessRepeats(minusOrZero(upload, _state.audioFec ? 2 * audio : audio), _session.GetSendRate(),
                               _session.GetRemoteReport().block.fractionLost);
    // A stream may have been opened since its layers were asked for.
    updateRequiredUpload();
    if (_channels.videoStream(VideoKind::Screen) && _state.isSharing())
        selectScreenLevels(false);
    else
        _screenBudget = 0;
    selectVideoLevels(false);
}

void RoomAdaptation::selectVideoLevels(bool force) {
    LayerLevels levels = _camera.wanted;
    if (_bitrateControl)
        levels = fitCameraLevels(_state.profile()->getVideoLayersProfile(), levels,
                                 minusOrZero(_videoBudget, _screenBudget), captureFrameRate, _state.videoFecPercent);
    send(VideoKind::Camera, levels, force);
}

void RoomAdaptation::selectScreenLevels(bool force) {
    ScreenFit fit{_screen.wanted};
    if (_bitrateControl)
        fit = fitScreenLevels(_state.profile()->getScreenLayersProfile(), fit.levels, _videoBudget,
                              _state.videoFecPercent);
    _screenBudget = fit.cost;
    send(VideoKind::Screen, fit.levels, force);
}

void RoomAdaptation::send(VideoKind kind, const LayerLevels& levels, bool force) {
    const LayerLevels before = std::exchange(source(kind).sent, levels);
    if (!force && levels == before)
        return;
    bool keyFrame = force;
    for (int spatial = 0; spatial < MaxSpatialLayers; ++spatial)
        keyFrame |= before[spatial] == 0 && levels[spatial] != 0;
    if (keyFrame)
        source(kind).sinceKeyFrame.restart();
    _channels.setEncoderLevels(kind, keyFrame, levels);
}

void RoomAdaptation::OnLossRate(uint8_t percent) {
    lossPercent = percent;
    const auto profile = _state.profile();
    if (profile->getAudioProfile().fec)
        adaptAudioFec(percent);
    if (profile->getVideoProfile(VideoKind::Camera).fec)
        adaptVideoFec(percent);
}

void RoomAdaptation::adaptAudioFec(int lossPercent) {
    const bool on = audioFecFor(lossPercent, _state.audioFec);
    const StreamId stream = _channels.audioStream();
    if (on == _state.audioFec || !stream || _state.services.streams.setAudioFec(stream, on) != VyxOk)
        return;
    log(LogInfo, "call Mvc_FecEnable succeed audioFecWork=%d", on);
    _state.audioFec = on;
}

void RoomAdaptation::adaptVideoFec(int lossPercent) {
    const int percent = videoFecPercentFor(lossPercent, _state.videoFecPercent);
    if (_state.videoFecPercent.exchange(percent) == percent)
        return;
    const auto fails = [&](VideoKind kind) {
        const StreamId stream = _channels.videoStream(kind);
        return stream && _state.services.streams.setVideoFec(stream, percent) != VyxOk;
    };
    if (fails(VideoKind::Camera))
        _state.reportMediaFailure(VyxEvent::None, "Mvd_SetFECFixedProtection videoStream failed");
    else if (fails(VideoKind::Screen))
        _state.reportMediaFailure(VyxEvent::None, "Mvd_SetFECFixedProtection screenStream failed");
    else
        log(LogInfo, "call Mvd_SetFECFixedProtection succeed videoFecPercent=%d", percent);
}

void RoomAdaptation::OnAppData(rtc::ByteSpan data) {
    if (data.size() < QualityItemSize)
        return;
    EventObject grades;
    for (rtc::ByteReader reader(data); reader.remaining() >= QualityItemSize;) {
        const ActorList::ActorPtr actor = _state.actors.findByIndex(reader.u16());
        const uint8_t cap = reader.u8();
        const uint8_t lossPercent = reader.u8();
        const uint16_t rttMs = reader.u16();
        const uint16_t jitterMs = reader.u16();
        const std::string id = actor ? actor->id : std::string();
        if (id != _state.ownId)
            grades.addNumber(id, qualityGrade(rttMs, lossPercent, jitterMs, cap));
    }
    _state.reportIfChanged(VyxEvent::ActorNetwork, grades.writeAs("VyxActor"), _lastActorQuality);
}

} // namespace vyx
