#pragma once

#include "rtc/arc/AccessSession.h"
#include "rtc/arc/ArcMedia.h"
#include "rtc/src/zos/IdMap.h"
#include "rtc/src/zos/Task.h"

#include <atomic>
#include <memory>
#include <mutex>

namespace rtc::arc {

class MediaClient;

/// The state of the access API while it runs: the one access session, and the media clients by their ids. It hands
/// them out, so that nobody calls them under its lock.
class Module {
public:
    /// Closes all it holds, and takes nothing more.
    void destroy();

    /// True when there is a session afterwards.
    bool openSession(AccessSession::Settings settings);
    /// False when there was none.
    bool closeSession();
    std::shared_ptr<AccessSession> session() const;

    /// ARC_MC_NONE without a session.
    ARC_MC_ID openMedia();
    /// False when there was none.
    bool closeMedia(ARC_MC_ID id);
    std::shared_ptr<MediaClient> media(ARC_MC_ID id) const;

    std::atomic<ZOS_TASK_ID> task = ZOS_TASK_NONE;

private:
    /// Held while a session or a media client is made, which calls no listener. Taken before `_mutex`.
    std::mutex _opening;
    bool _destroyed = false;

    mutable std::mutex _mutex;
    std::shared_ptr<AccessSession> _session;
    ZOS_OMAP<std::shared_ptr<MediaClient>> _media;
};

} // namespace rtc::arc
