#include "rtc/external/src/Mpath/StatusRecord.h"

namespace Mpath {
namespace {

constexpr unsigned RepeatMs = 60000;

std::string field(long long value) {
    return value == 0 ? "," : "," + std::to_string(value);
}

} // namespace

void StatusRecord::note(int chosen, Paths& paths, double baseDelay, unsigned now) {
    const unsigned elapsed = now - _lastTicks.value_or(now);
    if (_lastTicks && chosen == _lastChosen && elapsed < RepeatMs)
        return;
    _lastTicks = now;
    _lastChosen = chosen;

    _text += std::to_string(elapsed / 1000) + "," + std::to_string(chosen);
    for (Path& path : paths) {
        long long sent = 0;
        if (auto& channel = path.channel)
            sent = channel->bytesSent - std::exchange(channel->bytesRecorded, channel->bytesSent);
        _text += path.sending.valid ? field(sent >> 10) + field(path.sending.loss) + field(path.sendDelay(baseDelay))
                                    : ",,,";
    }
    _text += '\n';
}

} // namespace Mpath
