#include "rtc/src/Common/net/StreamSchedule.h"

#include "Common/Time.h"
#include "rtc/src/Common/net/NetStreamI.h"

#include <vector>

namespace Common {
namespace {

constexpr unsigned IdleInterval = 2000;
constexpr unsigned BusyInterval = 20;

using Streams = std::vector<Handle<NetStreamI>>;

void collectDue(const auto& list, unsigned interval, Streams& streams) {
    const unsigned now = getCurTicks();
    for (const auto& entry : list) {
        if (&entry != &list.front() && now - entry.listTime < interval)
            break;
        if (Handle<NetStreamI> stream = entry.stream.lock())
            streams.push_back(std::move(stream));
    }
}

} // namespace

std::optional<StreamSchedule::Place> StreamSchedule::add(NetStreamI& stream) {
    const std::lock_guard lock(_mutex);
    if (_closed)
        return std::nullopt;
    return _busy.insert(_busy.end(), {WeakRef(stream), getCurTicks(), true});
}

void StreamSchedule::relist(Place place, Need need) {
    const std::lock_guard lock(_mutex);
    List& from = listOf(place->busy);
    place->busy = need != Need::Idle;
    place->listTime = getCurTicks() - (need == Need::AtOnce ? IdleInterval : 0);
    List& to = listOf(place->busy);
    to.splice(need == Need::AtOnce ? to.begin() : to.end(), from, place);
}

void StreamSchedule::remove(Place place) {
    const std::lock_guard lock(_mutex);
    listOf(place->busy).erase(place);
}

void StreamSchedule::serve() {
    // Chosen beforehand: a stream that another thread is running lists itself as due again and again.
    Streams due;
    {
        const std::lock_guard lock(_mutex);
        collectDue(_idle, IdleInterval, due);
        collectDue(_busy, BusyInterval, due);
    }
    for (const Handle<NetStreamI>& stream : due)
        stream->serve();
}

void StreamSchedule::close() {
    Streams all;
    {
        const std::lock_guard lock(_mutex);
        _closed = true;
        collectDue(_idle, 0, all);
        collectDue(_busy, 0, all);
    }
    for (const Handle<NetStreamI>& stream : all)
        stream->close();
}

} // namespace Common
