#pragma once

namespace Common {

/// Tells for how long a TCP socket has been holding data that its peer hasn't confirmed. What is sent behind it would
/// arrive as late.
class StallWatch {
public:
    void onSent(int bytes) { _sent += bytes; }

    /// To be asked whenever there is something to send. The socket still holds the last `unconfirmed` bytes.
    int heldMs(int unconfirmed, unsigned now) {
        if (_sent - unconfirmed >= _awaited) {
            _awaited = _sent;
            _awaitedSince = now;
        }
        return int(now - _awaitedSince);
    }

private:
    long long _sent = 0;
    long long _awaited = 0; ///< the confirmation of all up to there is awaited
    unsigned _awaitedSince = 0;
};

} // namespace Common
