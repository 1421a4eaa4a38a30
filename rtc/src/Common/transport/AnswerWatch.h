#pragma once

#include <atomic>

namespace Common {

/// Tells when raw data has gone unanswered for longer than a peer that takes part in the exchange is usually silent.
/// Any thread may use it.
class AnswerWatch {
public:
    void onSent(unsigned now) {
        if (_isWaiting.load(std::memory_order_relaxed))
            return;
        _since.store(now, std::memory_order_relaxed);
        _isWaiting.store(true, std::memory_order_release);
    }
    void onHeard() {
        if (_isWaiting.load(std::memory_order_relaxed))
            _isWaiting.store(false, std::memory_order_relaxed);
    }
    bool isOverdue(unsigned now) const {
        return _isWaiting.load(std::memory_order_acquire) &&
               int(now - _since.load(std::memory_order_relaxed)) >= PatienceMs;
    }

private:
    static constexpr int PatienceMs = 1000;

    std::atomic<bool> _isWaiting = false;
    std::atomic<unsigned> _since = 0;
};

} // namespace Common
