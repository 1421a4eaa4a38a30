#pragma once

#include "rtc/src/client/room/Actor.h"

#include <functional>
#include <map>
#include <memory>
#include <shared_mutex>

namespace vyx {

/// The actors of a room, in the order of their ids. Its lock is held for look-ups and copies only.
class ActorList {
public:
    using ActorPtr = std::shared_ptr<Actor>;
    using Factory = std::function<ActorPtr(const std::string& id)>;

    /// A server can't make us hold more.
    static constexpr size_t MaxActors = 1000;

    /// How actors are made from now on; plain ones until it is set.
    void setFactory(Factory factory);

    /// Null when the list is full.
    ActorPtr findOrCreate(const std::string& id);
    ActorPtr find(const std::string& id) const;
    ActorPtr findByIndex(int idx) const;
    ActorPtr findByAudioStream(StreamId stream) const;
    ActorPtr findByVideoStream(StreamId stream) const;
    std::vector<ActorPtr> snapshot() const;

    void removeActor(const std::string& id);
    void clear();

private:
    template <class Predicate>
    ActorPtr findIf(Predicate matches) const;

    mutable std::shared_mutex _mutex;
    std::map<std::string, ActorPtr> _actors;
    Factory _createActor = [](const std::string& id) { return std::make_shared<Actor>(id); };
};

} // namespace vyx
