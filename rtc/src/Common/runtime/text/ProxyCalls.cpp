#include "rtc/src/Common/runtime/text/ProxyCalls.h"

#include "Common/Random.h"
#include "Common/Time.h"

#include <climits>

namespace Common {
namespace {

constexpr unsigned CheckInterval = 6000;

} // namespace

ProxyCalls::ProxyCalls() : _nextTid(getRand(UINT_MAX)) {}

long long ProxyCalls::add(ProxyCallI call) {
    const unsigned now = getCurTicks();
    _places[_nextTid] = _line.insert(_line.end(), {std::move(call), _nextTid, now, now});
    return _nextTid++;
}

std::optional<ProxyCallI> ProxyCalls::take(long long tid) {
    const auto place = _places.extract(tid);
    if (!place)
        return std::nullopt;
    ProxyCallI call = std::move(place.mapped()->call);
    _line.erase(place.mapped());
    return call;
}

std::vector<long long> ProxyCalls::overdue(int DefaultTimeout) {
    std::vector<long long> tids;
    const unsigned now = getCurTicks();
    while (!_line.empty() && now - _line.front().checkTicks >= CheckInterval) {
        _line.splice(_line.end(), _line, _line.begin());
        Waiting& waiting = _line.back();
        waiting.checkTicks = now;
        const unsigned limit = waiting.call.timeout < 0 ? DefaultTimeout : waiting.call.timeout;
        if (limit != 0 && now - waiting.startTicks >= limit)
            tids.push_back(waiting.tid);
    }
    return tids;
}

std::vector<long long> ProxyCalls::all() const {
    std::vector<long long> tids;
    for (const Waiting& waiting : _line)
        tids.push_back(waiting.tid);
    return tids;
}

} // namespace Common
