#include "rtc/arc/Module.h"

#include "rtc/arc/ArcLog.h"
#include "rtc/arc/MediaClient.h"

namespace rtc::arc {

void Module::destroy() {
    decltype(_media) media;
    {
        const std::scoped_lock lock(_opening, _mutex);
        _destroyed = true;
        std::swap(media, _media);
    }
    // They go first, to release their endpoints while the client can still tell the cloud.
    media = decltype(_media)();
    closeSession();
}

bool Module::openSession(AccessSession::Settings settings) {
    const std::lock_guard opening(_opening);
    if (const auto present = session()) {
        arcLog.info("AcOpen exist session %p.", static_cast<void*>(present.get()));
        return true;
    }
    const auto opened = _destroyed ? nullptr : AccessSession::open(std::move(settings));
    if (!opened) {
        arcLog.error("AcOpen create session.");
        return false;
    }
    arcLog.info("AcOpen create session %p.", static_cast<void*>(opened.get()));
    const std::lock_guard lock(_mutex);
    _session = opened;
    return true;
}

bool Module::closeSession() {
    std::unique_lock lock(_mutex);
    const auto closing = std::move(_session);
    lock.unlock();
    if (!closing)
        return false;
    arcLog.info("AcClose session %p.", static_cast<void*>(closing.get()));
    closing->close();
    return true;
}

std::shared_ptr<AccessSession> Module::session() const {
    const std::lock_guard lock(_mutex);
    return _session;
}

ARC_MC_ID Module::openMedia() {
    const std::lock_guard opening(_opening);
    const auto access = session();
    if (!access || _destroyed) {
        arcLog.error("McCreate invalid client.");
        return ARC_MC_NONE;
    }
    // The media client must know its id, so that is taken first, for an entry that reads as none.
    std::unique_lock lock(_mutex);
    const auto id = _media.add();
    lock.unlock();
    if (!id)
        return ARC_MC_NONE;
    const auto opened = MediaClient::open(*id, access->client());
    lock.lock();
    if (!opened) {
        _media.remove(*id);
        return ARC_MC_NONE;
    }
    *_media.find(*id) = opened;
    return *id;
}

bool Module::closeMedia(ARC_MC_ID id) {
    const auto closing = media(id); // outlives the lock
    if (!closing)
        return false;
    const std::lock_guard lock(_mutex);
    return _media.remove(id).has_value();
}

std::shared_ptr<MediaClient> Module::media(ARC_MC_ID id) const {
    const std::lock_guard lock(_mutex);
    const auto* found = _media.find(id);
    return found ? *found : nullptr;
}

} // namespace rtc::arc
