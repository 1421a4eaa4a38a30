#include "Common/Handle.h"

#include "Common/Exception.h"
#include "Common/Time.h"
#include "rtc/src/toolbox/Immortal.h"

#include <mutex>
#include <vector>

namespace Common {
namespace {

// Parked objects pass through two periods, so each stays for at least one whole period.
class Parking {
public:
    using Objects = std::vector<Handle<Shared>>;

    void park(Handle<Shared> object) {
        const std::lock_guard guard(_mutex);
        const unsigned now = getCurTicks();
        if (now - _periodStart >= PeriodMs) {
            rotate();
            _periodStart = now;
        }
        _current.push_back(std::move(object));
    }

    Objects takeDue() {
        const std::lock_guard guard(_mutex);
        if (!_current.empty() && getCurTicks() - _periodStart >= 2 * PeriodMs) {
            rotate();
            rotate();
        }
        return std::exchange(_due, {});
    }

private:
    static constexpr unsigned PeriodMs = 5000;

    void rotate() {
        _due.insert(_due.end(), std::make_move_iterator(_previous.begin()), std::make_move_iterator(_previous.end()));
        _previous = std::exchange(_current, {});
    }

    std::mutex _mutex;
    Objects _current;
    Objects _previous;
    Objects _due;
    unsigned _periodStart = 0;
};

} // namespace

void Shared::destroy() noexcept {
    delete this;
}

void throwNullPointer(const char* file, int line) {
    throw Exception("null pointer", file, line);
}

void delayRelease(Handle<Shared> object) {
    if (object)
        rtc::immortal<Parking>().park(std::move(object));
}

void flushDelayRelease() {
    rtc::immortal<Parking>().takeDue().clear();
}

} // namespace Common
