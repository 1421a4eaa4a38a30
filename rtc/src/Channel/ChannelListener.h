#pragma once

#include "Common/Stream.h"

namespace Common::channel {

/// All that a channel tells or asks its owner. It is called only from inside Channel::run(), one call at a time, and
/// may use every operation of the channel, or let other threads do so.
class ChannelListener {
public:
    virtual ~ChannelListener() = default;

    /// The next message, of at most DATA_MAX_SIZE bytes; empty when there is none.
    virtual Stream pullMessage() { return {}; }
    /// How many bytes of whole messages the peer has got in this incarnation.
    virtual void onBytesCompleted(long long /*total*/) {}
    /// The send side has started a new incarnation; what was not completed may or may not have arrived.
    virtual void onSendReset() {}
    /// Realtime mode: the rate at which the owner should produce.
    virtual void onRateChanged(int /*kbps*/) {}

    virtual void onDatagram(const Stream& /*datagram*/) {}

    /// The peer goes on with an incarnation that this channel has not seen begin, or acknowledges what this channel has
    /// not sent: one of the two has been replaced.
    virtual void onStray() {}
    /// The messages that follow are those of a new incarnation of the peer's send side.
    virtual void onPeerRestarted() {}
    virtual void onMessage(const Stream& /*message*/) {}
};

} // namespace Common::channel
