#include "rtc/src/client/room/ActorList.h"

namespace vyx {

void ActorList::setFactory(Factory factory) {
    const std::lock_guard lock(_mutex);
    _createActor = std::move(factory);
}

ActorList::ActorPtr ActorList::findOrCreate(const std::string& id) {
    const std::lock_guard lock(_mutex);
    if (const auto found = _actors.find(id); found != _actors.end())
        return found->second;
    return _actors.size() < MaxActors ? _actors.emplace(id, _createActor(id)).first->second : nullptr;
}

ActorList::ActorPtr ActorList::find(const std::string& id) const {
    const std::shared_lock lock(_mutex);
    const auto found = _actors.find(id);
    return found == _actors.end() ? nullptr : found->second;
}

template <class Predicate>
ActorList::ActorPtr ActorList::findIf(Predicate matches) const {
    const std::shared_lock lock(_mutex);
    for (const auto& [id, actor] : _actors)
        if (matches(*actor))
            return actor;
    return nullptr;
}

ActorList::ActorPtr ActorList::findByIndex(int idx) const {
    return findIf([idx](const Actor& actor) { return actor.idx() == idx; });
}

ActorList::ActorPtr ActorList::findByAudioStream(StreamId stream) const {
    return findIf([stream](const Actor& actor) { return stream != 0 && actor.audioStream == stream; });
}

ActorList::ActorPtr ActorList::findByVideoStream(StreamId stream) const {
    return findIf([stream](const Actor& actor) { return stream != 0 && actor.videoStream == stream; });
}

std::vector<ActorList::ActorPtr> ActorList::snapshot() const {
    const std::shared_lock lock(_mutex);
    std::vector<ActorPtr> all;
    all.reserve(_actors.size());
    for (const auto& [id, actor] : _actors)
        all.push_back(actor);
    return all;
}

void ActorList::removeActor(const std::string& id) {
    const std::lock_guard lock(_mutex);
    _actors.erase(id);
}

void ActorList::clear() {
    const std::lock_guard lock(_mutex);
    _actors.clear();
}

} // namespace vyx
