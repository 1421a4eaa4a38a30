#include "rtc/src/client/room/publish/RoomPublisher.h"

#include "rtc/src/client/base/RoomLog.h"

#include <utility>

namespace vyx {
namespace {

constexpr int64_t StepMs = 2000;
constexpr uint8_t NalTypeBits = 0x1F;
constexpr uint8_t SequenceParameterSet = 7;

} // namespace

int RoomPublisher::setDeliverParams(int layer, int mode) {
    const std::lock_guard lock(_mutex);
    if (_url || _recording)
        return VyxFailed;
    _deliverLayer = layer;
    _deliverMode = mode;
    // Streams that the next step would have closed have the old size.
    closePublishChannels();
    return VyxOk;
}

int RoomPublisher::startPush(const std::string& url) {
    const std::lock_guard lock(_mutex);
    if (_url || url.empty())
        return VyxFailed;
    _url = url;
    return VyxOk;
}

int RoomPublisher::stopPush() {
    const std::lock_guard lock(_mutex);
    _url.reset();
    // At once, or a push that is started before the next step would go on to the old address.
    setConnection(nullptr);
    return VyxOk;
}

int RoomPublisher::startRecord(const std::string& path, bool audio, bool video) {
    const std::lock_guard lock(_mutex);
    if (_recording || path.empty())
        return VyxFailed;
    _recording = {path, audio, video};
    return VyxOk;
}

int RoomPublisher::stopRecord() {
    const std::lock_guard lock(_mutex);
    stopRecording();
    return VyxOk;
}

void RoomPublisher::close() {
    const std::lock_guard lock(_mutex);
    _closed = true;
    stopRecording();
    closePublishChannels();
    setConnection(nullptr);
}

std::optional<RoomPublisher::Streams> RoomPublisher::streamsOf(const std::string& url) const {
    const std::lock_guard lock(_mutex);
    return _url == url ? std::optional(_open) : std::nullopt;
}

void RoomPublisher::process() {
    std::unique_lock lock(_mutex);
    if (!_sinceStep)
        _sinceStep.emplace();
    // A new connection doesn't wait for the next step.
    if (!_closed && (_sinceStep->restartAfter(StepMs) || (!_connectionIsFed && !_recording && isConnected())))
        rtmpStep();
    const std::vector<const char*> failures = std::exchange(_failures, {});
    lock.unlock();
    for (const char* const reason : failures)
        _state.reportMediaFailure(VyxEvent::Actors, reason);
}

void RoomPublisher::rtmpStep() {
    if (_recording) {
        openPublishChannels(false, _recording->video);
        onStartFileRec();
    } else if (_url) {
        connectRtmp();
    } else {
        closePublishChannels();
    }
}

void RoomPublisher::connectRtmp() {
    if (!_connection || _connection->state() == RtmpSender::State::Lost) {
        const auto [width, height, frameRate, kbps] = picture();
        if (_connection)
            log(LogWarning, "_sendRtmpData, send data to CND failed");
        setConnection(std::make_unique<RtmpSender>(*_url, PushMetadata{int(width), int(height), int(kbps), frameRate}));
    } else if (isConnected()) {
        const StreamId runningVideo = _open.video;
        openPublishChannels(true, true);
        // The server needs the parameter sets, which come with a key frame.
        if (!std::exchange(_connectionIsFed, true) && runningVideo)
            _streams.sendKeyFrame(runningVideo);
    }
}

void RoomPublisher::setConnection(std::unique_ptr<RtmpSender> connection) {
    _connectionIsFed = false;
    const std::lock_guard lock(_connectionMutex);
    _connection = std::move(connection);
    _hasKeyFrame = false;
    _clock = {};
}

void RoomPublisher::openPublishChannels(bool audio, bool video) {
    const auto accept = [this](const OpenedStream& opened) {
        if (opened.failure)
            _failures.push_back(opened.failure);
        return opened.id;
    };
    const auto sink = [this](bool isVideo) { return std::bind_front(&RoomPublisher::sendRtmpData, this, isVideo); };
    if (audio && !_open.audio)
        _open.audio = accept(_streams.openPushAudio(*_state.profile(), sink(false)));
    if (video && !_open.video) {
        _open.video = accept(_streams.openPushVideo(*_state.profile(), picture(), _deliverMode, sink(true)));
        _channels.relayPicturesTo(_open.video);
    }
}

void RoomPublisher::closePublishChannels() {
    if (_open.audio)
        _streams.closeAudio(_open.audio);
    if (_open.video) {
        _channels.relayPicturesTo(0);
        _streams.closeVideo(_open.video);
    }
    _open = {};
}

void RoomPublisher::onStartFileRec() {
    // A recording that runs goes on, so this is repeated until it succeeds and afterwards.
    if (_recording->video) {
        if (_open.video &&
            _streams.startRecording(_open.video, _recording->path, picture(), _recording->audio) != VyxOk)
            log(LogWarning, "onStartFileRec, Rec Video Error");
    } else if (_recording->audio) {
        if (_streams.startSoundRecording(_recording->path) == VyxOk)
            _recordsSoundAlone = true;
        else
            log(LogWarning, "onStartFileRec, Rec Audio Error");
    }
}

void RoomPublisher::stopRecording() {
    if (std::exchange(_recording, std::nullopt) && _open.video)
        _streams.stopRecording(_open.video);
    // There is one such recording in the process, which may be another room's.
    if (std::exchange(_recordsSoundAlone, false))
        _streams.stopSoundRecording();
}

DeliverLayersProfile RoomPublisher::picture() const {
    MediaProfile profile = *_state.profile();
    if (_deliverLayer)
        profile.setDeliverLayer(*_deliverLayer);
    return profile.getDeliverLayersProfile();
}

int RoomPublisher::sendRtmpData(bool isVideo, rtc::ByteSpan data, uint32_t timestamp, bool endsFrame) {
    const std::lock_guard lock(_connectionMutex);
    if (!isConnected() || data.empty())
        return VyxOk;
    _hasKeyFrame |= isVideo && (data.front() & NalTypeBits) == SequenceParameterSet;
    if (isVideo && !_hasKeyFrame)
        return VyxOk;
    const uint32_t relativeMs = _clock.relativeMs(isVideo, timestamp, rtc::monotonicMs());
    if (timestamp < PushClock::TicksPerMs)
        log(LogInfo, "roomId=%s, _sendRtmpDataAVC, timestampMs=%u, relativeTimestampMs=%u", _state.id().c_str(), 0,
            relativeMs);
    if (isVideo ? _connection->SendH264Data(data, relativeMs, endsFrame) : _connection->SendAACData(data, relativeMs))
        return VyxOk;
    log(LogWarning, "_sendRtmpData, send data to CND failed");
    return VyxFailed;
}

} // namespace vyx
