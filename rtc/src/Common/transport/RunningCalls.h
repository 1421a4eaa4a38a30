#pragma once

#include "Common/Handle.h"
#include "Common/SpinLock.h"

#include <array>
#include <vector>

namespace Common {

class ServerCallI;

/// The requests that are being served. One that is sent again meanwhile isn't served a second time, but kept for the
/// first one's answer. Any thread may use it.
class RunningCalls {
public:
    using Calls = std::vector<Handle<ServerCallI>>;

    /// False when the very same request is being served; then the call is kept, and may have its answer already.
    bool enter(const Handle<ServerCallI>& call);
    /// Gives back the calls that were kept for this one's answer.
    Calls leave(const ServerCallI& call);
    /// Drops the calls that are kept.
    void clear();

private:
    struct Entry {
        const ServerCallI* first;
        Calls repeated;
    };
    /// Every request passes here, from several threads: each finds a lock of its own, and mostly no other request.
    struct Bucket {
        SpinLock lock;
        std::vector<Entry> entries;
    };

    Bucket& bucketOf(const ServerCallI& call);

    std::array<Bucket, 64> _buckets;
};

} // namespace Common
