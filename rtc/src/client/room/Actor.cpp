#include "rtc/src/client/room/Actor.h"

#include "rtc/src/client/signalling/Replies.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <utility>

namespace vyx {
namespace {

constexpr int64_t AudioLevelLifeMs = 500;
constexpr int64_t StalledAfterMs = 3000;

} // namespace

ActorInfo Actor::info() const {
    const std::lock_guard lock(_mutex);
    return {_nick, _roles, _states, _idx};
}

void Actor::setInfo(const ActorInfo& info) {
    const std::lock_guard lock(_mutex);
    _nick = info.nick;
    _roles = info.roles;
    _states = info.states;
    _idx = info.idx;
}

void Actor::updateFromJson(const JsonValue& value) {
    ActorInfo updated = info();
    if (readActorInfo(value, updated))
        setInfo(updated);
}

std::string Actor::renderTag() const {
    const std::lock_guard lock(_mutex);
    return _renderTag;
}

void Actor::setRenderTag(const std::string& tag) {
    const std::lock_guard lock(_mutex);
    _renderTag = tag;
}

int Actor::audioLevel() const {
    const std::lock_guard lock(_mutex);
    return rtc::monotonicMs() - _audioLevelTime > AudioLevelLifeMs ? 0 : _audioLevel;
}

void Actor::setAudioLevel(int percent) {
    const std::lock_guard lock(_mutex);
    _audioLevel = percent;
    _audioLevelTime = rtc::monotonicMs();
}

void Actor::resetRenderState() {
    const std::lock_guard lock(_mutex);
    _renderState = RenderState::NoneExpected;
    _renderTime = rtc::monotonicMs();
}

std::optional<RenderState> Actor::noteRenderRate(uint32_t framesPerSecond) {
    const std::lock_guard lock(_mutex);
    const int64_t now = rtc::monotonicMs();
    RenderState state = _renderState;
    if (framesPerSecond > 0 || !sendsVideo()) {
        _renderTime = now;
        state = framesPerSecond > 0 ? RenderState::Rendering : RenderState::NoneExpected;
    } else if (now - _renderTime >= StalledAfterMs) {
        state = RenderState::Stalled;
    }
    return std::exchange(_renderState, state) != state ? std::optional(state) : std::nullopt;
}

} // namespace vyx
