#pragma once

namespace Common {

/// Tells when a TCP socket has been holding data for long that its peer hasn't confirmed. What is sent behind it would
/// arrive late.
class StallWatch {
public:
    void onSent(int bytes) { _sent += bytes; }

    /// To be asked whenever there is something to send. The socket still holds the last `unconfirmed` bytes.
    bool isStalled(int unconfirmed, unsigned now) {
        if (_sent - unconfirmed >= _awaited) {
            _awaited = _sent;
            _awaitedSince = now;
        }
        return now - _awaitedSince >= LongestMs;
    }

private:
    static constexpr unsigned LongestMs = 1000;

    long long _sent = 0;
    long long _awaited = 0; ///< the confirmation of all up to there is awaited
    unsigned _awaitedSince = 0;
};

} // namespace Common
