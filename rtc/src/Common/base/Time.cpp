#include "Common/Time.h"

#include "Common/Thread.h"
#include "Common/Util.h"
#include "rtc/src/clock/Clock.h"

#include <algorithm>
#include <ctime>
#include <thread>

namespace Common {
namespace {

using std::chrono::milliseconds;

} // namespace

unsigned getCurTicks() noexcept {
    const auto ticks = static_cast<unsigned>(std::chrono::floor<milliseconds>(rtc::monotonicTime()).count());
    return std::max(ticks, 1U);
}

long long getCurTimeMs() noexcept {
    return std::chrono::floor<milliseconds>(rtc::wallTime()).count();
}

String formatTime(const char* format, long long ms) {
    const std::time_t seconds = ms / 1000 - (ms % 1000 < 0 ? 1 : 0);
    std::tm local{};
    if (!localtime_r(&seconds, &local))
        return {};
    return formatString(format, local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min,
                        local.tm_sec, static_cast<int>((ms % 1000 + 1000) % 1000));
}

void sleep(int ms) {
    Thread::reportBlocked(true);
    std::this_thread::sleep_for(milliseconds(std::max(ms, 10)));
}

void RateCounter::add(int count) noexcept {
    constexpr unsigned SlotMs = 100;
    if (count <= 0)
        return;
    const unsigned now = getCurTicks();
    if (_slots[_current].count == 0 || now - _slots[_current].opened > SlotMs) {
        _current = (_current + 1) % _slots.size();
        _slots[_current] = {now, 0};
    }
    _slots[_current].count += count;
}

RateCounter::Rate RateCounter::getRate() const noexcept {
    constexpr unsigned WindowMs = 3000;
    const unsigned now = getCurTicks();
    long long sum = 0;
    int spanMs = 0;
    for (std::size_t back = 0; back < _slots.size(); ++back) {
        const Slot& slot = _slots[(_current + _slots.size() - back) % _slots.size()];
        if (slot.count == 0 || now - slot.opened > WindowMs)
            break;
        sum += slot.count;
        spanMs = static_cast<int>(now - slot.opened);
    }
    return {spanMs > 0 ? sum * 1000 / spanMs : 0, spanMs};
}

} // namespace Common
