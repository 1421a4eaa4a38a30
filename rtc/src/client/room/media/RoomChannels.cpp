#include "rtc/src/client/room/media/RoomChannels.h"

#include "rtc/src/client/base/RoomLog.h"

#include <utility>

namespace vyx {

using rtc::qod::PacketType;

void RoomChannels::change(const std::function<void()>& work) {
    std::unique_lock lock(_mutex);
    if (!_closed) {
        work();
        alignRelays();
    }
    const std::vector<const char*> failures = std::exchange(_failures, {});
    lock.unlock();
    for (const char* const reason : failures)
        _state.reportMediaFailure(VyxEvent::Actors, reason);
}

StreamId RoomChannels::accept(const OpenedStream& opened) {
    if (opened.failure)
        _failures.push_back(opened.failure);
    return opened.id;
}

PacketSink RoomChannels::sinkFor(PacketType type) const {
    return std::bind_front(std::cref(_sink), type);
}

void RoomChannels::alignActorMedia(const std::string& actorId) {
    change([&] {
        const ActorList::ActorPtr actor = _state.actors.find(actorId);
        if (!actor)
            return;
        const bool own = isOwn(*actor);
        if (own ? isOn(*actor, VyxStateAudioOn) : actor->hasRole(VyxRoleSender))
            createAudioChannel(*actor);
        else
            destroyAudioChannel(*actor);
        if (own && _audioStream && _streams.setAudioSending(_audioStream, actor->sendsAudio()) != VyxOk)
            _failures.push_back("Mvc_SetSend failed");

        if (own ? isOn(*actor, VyxStateCameraOn) : actor->subscription.load().isActive())
            createVideoChannel(*actor);
        else
            destroyVideoChannel(*actor);
        if (own && _camera.stream && _streams.setVideoSending(_camera.stream, actor->sendsVideo()) != VyxOk)
            _failures.push_back("Mvd_TptSetSend failed");
    });
}

bool RoomChannels::setWantedStates(uint32_t states, uint32_t mask) {
    const std::lock_guard lock(_mutex);
    const uint32_t before = _wantedStates;
    _wantedStates = (before & ~mask) | (states & mask);
    return (before ^ _wantedStates) & (VyxStateAudioOn | VyxStateCameraOn);
}

void RoomChannels::removeActor(const std::string& actorId) {
    change([&] {
        if (const ActorList::ActorPtr actor = _state.actors.find(actorId)) {
            destroyVideoChannel(*actor);
            destroyAudioChannel(*actor);
            _state.actors.removeActor(actorId);
        }
    });
}

void RoomChannels::alignScreen() {
    change([&] {
        if (!_state.actors.find(_state.sharer())) {
            closeScreenIfUnused();
            return;
        }
        createScreenShareChannel();
        const bool sharing = _state.isSharing();
        if (_screen.stream && (!sharing || !_screen.captureId.empty()))
            _streams.setCapture(_screen.stream, sharing ? _screen.captureId : std::string());
    });
}

std::optional<VideoKind> RoomChannels::subscribe(const std::string& id, Subscription levels) {
    std::optional<VideoKind> kind;
    change([&] {
        if (const ActorList::ActorPtr actor = _state.actors.find(id); actor && !isOwn(*actor)) {
            kind = VideoKind::Camera;
            actor->subscription = levels;
            createVideoChannel(*actor);
        } else if (id == _state.id()) {
            kind = VideoKind::Screen;
            _screenSubscription = levels;
            createScreenShareChannel();
        }
    });
    return kind;
}

std::optional<VideoKind> RoomChannels::unsubscribe(const std::string& id) {
    std::optional<VideoKind> kind;
    change([&] {
        if (const ActorList::ActorPtr actor = _state.actors.find(id); actor && !isOwn(*actor)) {
            kind = VideoKind::Camera;
            actor->subscription = Subscription{};
            destroyVideoChannel(*actor);
        } else if (id == _state.id()) {
            kind = VideoKind::Screen;
            _screenSubscription = Subscription{};
            closeScreenIfUnused();
        }
    });
    return kind;
}

void RoomChannels::close() {
    change([&] {
        _closed = true;
        for (const ActorList::ActorPtr& actor : _state.actors.snapshot()) {
            destroyVideoChannel(*actor);
            destroyAudioChannel(*actor);
        }
        _state.actors.clear();
        _screenSubscription = Subscription{};
        closeScreen();
    });
}

void RoomChannels::createAudioChannel(Actor& actor) {
    if (actor.audioStream || !mayOpen(actor))
        return;
    const StreamId stream =
        accept(_streams.openAudio(actor.id, isOwn(actor), *_state.profile(), sinkFor(PacketType::Audio)));
    actor.audioStream = stream;
    if (!stream || !isOwn(actor))
        return;
    _audioStream = stream;
    if (_state.audioFec)
        _streams.setAudioFec(stream, true);
    if (!_audioSendFile.empty())
        _streams.sendSoundFile(stream, _audioSendFile);
}

void RoomChannels::createVideoChannel(Actor& actor) {
    if (actor.videoStream || !mayOpen(actor))
        return;
    actor.resetRenderState();
    const StreamId stream =
        accept(_streams.openCamera(actor.id, isOwn(actor), *_state.profile(), _aspect, sinkFor(PacketType::Camera)));
    // Before the source is attached, or the packets of the first key frame would find no actor.
    actor.videoStream = stream;
    if (!stream || !isOwn(actor))
        return;
    adopt(_camera, stream);
    _streams.setVideoSending(stream, actor.sendsVideo());
    if (!_camera.captureId.empty())
        _streams.setCapture(stream, _camera.captureId);
}

void RoomChannels::createScreenShareChannel() {
    if (_screen.stream || (_screenSubscription.load().spatial < 0 && !_state.isSharing()))
        return;
    if (const StreamId stream =
            accept(_streams.openScreen(_state.id(), *_state.profile(), sinkFor(PacketType::Screen))))
        adopt(_screen, stream);
}

void RoomChannels::adopt(OwnVideo& own, StreamId stream) {
    own.stream = stream;
    // The loss rate sets the protection only when that changes.
    if (const int percent = _state.videoFecPercent; percent > 0)
        _streams.setVideoFec(stream, percent);
    _streams.setEncoderLevels(stream, own.levels != LayerLevels{}, own.levels);
}

void RoomChannels::destroyAudioChannel(Actor& actor) {
    const StreamId stream = actor.audioStream.exchange(0);
    if (!stream)
        return;
    log(LogDetail, "destroyAudioChannel[%s] iStreamId=%d", actor.id.c_str(), stream);
    if (isOwn(actor))
        _audioStream = 0;
    _streams.closeAudio(stream);
}

void RoomChannels::destroyVideoChannel(Actor& actor) {
    const StreamId stream = actor.videoStream.exchange(0);
    if (!stream)
        return;
    log(LogDetail, "destroyVideoChannel[%s] iStreamId=%d", actor.id.c_str(), stream);
    if (isOwn(actor))
        _camera.stream = 0;
    closeVideo(stream);
}

void RoomChannels::closeScreenIfUnused() {
    const bool watched = !_state.sharer().empty() && _screenSubscription.load().spatial >= 0;
    if (!watched && !_state.isSharing())
        closeScreen();
}

void RoomChannels::closeScreen() {
    if (const StreamId stream = _screen.stream.exchange(0))
        closeVideo(stream);
}

void RoomChannels::closeVideo(StreamId stream) {
    if (_relayed.erase(stream))
        _streams.detachRelay(_relayTarget, stream);
    _streams.closeVideo(stream);
}

void RoomChannels::relayPicturesTo(StreamId target) {
    const std::lock_guard lock(_mutex);
    for (const StreamId stream : std::exchange(_relayed, {}))
        _streams.detachRelay(_relayTarget, stream);
    _relayTarget = target;
    alignRelays();
}

void RoomChannels::alignRelays() {
    if (!_relayTarget)
        return;
    const auto align = [this](StreamId stream, VideoKind kind, bool wanted) {
        if (stream && wanted && _relayed.insert(stream).second)
            _streams.attachRelay(_relayTarget, stream, kind);
        else if (!wanted && _relayed.erase(stream))
            _streams.detachRelay(_relayTarget, stream);
    };
    for (const ActorList::ActorPtr& actor : _state.actors.snapshot())
        align(actor->videoStream, VideoKind::Camera, actor->subscription.load().isActive());
    align(_screen.stream, VideoKind::Screen,
          _screenSubscription.load().isActive() && !_state.sharer().empty() && !_state.isSharing());
}

int RoomChannels::setVideoCapture(const std::string& captureId) {
    const std::lock_guard lock(_mutex);
    _camera.captureId = captureId;
    return _camera.stream ? _streams.setCapture(_camera.stream, captureId) : VyxOk;
}

int RoomChannels::setScreenCapture(const std::string& captureId) {
    const std::lock_guard lock(_mutex);
    _screen.captureId = captureId;
    return _screen.stream ? _streams.setCapture(_screen.stream, _state.isSharing() ? captureId : std::string()) : VyxOk;
}

int RoomChannels::setAudioSendFile(const std::string& path) {
    const std::lock_guard lock(_mutex);
    _audioSendFile = path;
    return _audioStream ? _streams.sendSoundFile(_audioStream, path) : VyxOk;
}

int RoomChannels::setAdaptiveAspect(AdaptiveAspect aspect) {
    const std::lock_guard lock(_mutex);
    if (!_aspect.enabled && !aspect.enabled)
        return VyxOk;
    _aspect = aspect;
    return _camera.stream ? _streams.setAdaptiveAspect(_camera.stream, aspect) : VyxOk;
}

void RoomChannels::setEncoderLevels(VideoKind kind, bool keyFrame, const LayerLevels& levels) {
    const std::lock_guard lock(_mutex);
    OwnVideo& own = video(kind);
    own.levels = levels;
    if (own.stream)
        _streams.setEncoderLevels(own.stream, keyFrame, levels);
}

} // namespace vyx
