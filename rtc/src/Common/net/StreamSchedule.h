#pragma once

#include "rtc/src/Common/net/WeakRef.h"

#include <list>
#include <mutex>
#include <optional>

namespace Common {

class NetStreamI;

/// The timers of a driver's net streams: a busy stream is served 20 ms after it last ran, an idle one after 2 s.
/// It keeps no stream alive. Its lock is taken inside a stream's and never held while a stream is called.
class StreamSchedule {
public:
    enum class Need { Idle, Busy, AtOnce };

private:
    struct Entry {
        WeakRef<NetStreamI> stream;
        unsigned listTime;
        bool busy;
    };
    using List = std::list<Entry>;

public:
    using Place = List::iterator;

    /// Lists a new stream as busy; nothing once closed. The stream must be removed before it is gone.
    std::optional<Place> add(NetStreamI& stream);
    void relist(Place place, Need need);
    void remove(Place place);

    /// Serves the streams that are due, and the first of each list in any case.
    void serve();
    /// Closes every stream.
    void close();

private:
    List& listOf(bool busy) { return busy ? _busy : _idle; }

    std::mutex _mutex;
    List _idle; ///< both by list time
    List _busy;
    bool _closed = false;
};

} // namespace Common
