#pragma once

#include "rtc/src/client/qod/QodTypes.h"

#include <deque>

namespace rtc::qod {

/// Spreads the packets of each frame over time while the link is narrow, since the sound would wait behind a frame that
/// is sent at once. On other links all packets go at once.
class PicturePacer {
public:
    struct Packet {
        QodHeader header;
        Bytes payload;
    };

    /// Keeps the packet if it has to wait. `limit` is what may be sent, in bit/s.
    bool keeps(const QodHeader& header, ByteSpan payload, uint32_t limit, Ms now);
    /// The next packet whose time has come.
    std::optional<Packet> takeDue(uint32_t limit, Ms now);
    /// While it is on, all packets wait.
    void hold(bool on) { _isHeld = on; }
    /// But for smaller pictures that have followed already. Their key frame wouldn't be sent again.
    void dropWaiting();

private:
    void reserve(size_t size, uint32_t limit, Ms now);

    bool _isHeld = false;
    std::deque<Packet> _waiting;
    size_t _waitingBytes = 0;
    /// When those that have gone will have left the link.
    Ms _freeAt = 0;
};

} // namespace rtc::qod
