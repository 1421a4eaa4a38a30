#include "rtc/src/Common/base/LogQueue.h"

#include <algorithm>

namespace Common {
namespace {

constexpr std::size_t MaxPendingWithServer = 4096;
constexpr std::size_t MaxPendingWithoutServer = 256;
constexpr unsigned UploadIntervalMs = 3000;

} // namespace

void LogQueue::add(long long ms, LogMessage message, bool hasServer) {
    _lastStamp = std::max(ms * 1000, _lastStamp + 1);
    _pending.emplace_hint(_pending.end(), _lastStamp, std::move(message));
    if (_pending.size() > (hasServer ? MaxPendingWithServer : MaxPendingWithoutServer)) {
        _pending.emplace(_pending.begin()->first - 1, LogMessage{LogInfo, "log", "lost many logs here..."});
        _uploading = std::exchange(_pending, {});
        _batchReplaced = true;
    }
}

std::optional<LogMessageMap> LogQueue::startUpload(unsigned ticks) {
    if (_uploadInFlight || ticks - _lastUploadTicks < UploadIntervalMs)
        return std::nullopt;
    _lastUploadTicks = ticks;
    if (_uploading.empty())
        _uploading.swap(_pending);
    if (_uploading.empty())
        return std::nullopt;
    _uploadInFlight = true;
    _batchReplaced = false;
    return _uploading;
}

void LogQueue::finishUpload(bool delivered) {
    if (delivered && !_batchReplaced)
        _uploading.clear();
    _uploadInFlight = false;
}

void LogQueue::clear() {
    _pending.clear();
    _uploading.clear();
}

} // namespace Common
