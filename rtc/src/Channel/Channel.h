#pragma once

#include "rtc/src/Channel/ChannelRecv.h"
#include "rtc/src/Channel/ChannelSend.h"
#include "rtc/src/Channel/RateControl.h"
#include "rtc/src/Channel/Segments.h"

#include <deque>

namespace Common::channel {

/// The delay for Channel::setOptions that suits realtime mode.
constexpr int RealtimeAggregationDelay = 10;

/// Ordered, acknowledged, error-corrected messages between two peers over a path that carries datagrams.
///
/// It has no socket, thread, timer or lock. Its owner feeds it datagrams, calls run() whenever there is something new
/// to send and every few ticks, and makes sure that only one thread is inside at a time; a thread that is in the
/// listener counts as outside. Nothing that arrives makes it fail: at worst one of its sides starts again.
class Channel {
public:
    struct Rates {
        int allKbps;
        int dataKbps;
        int wantedAllKbps;
        int wantedDataKbps;
        int lossPerMille;
    };

    /// The first packet gets the number `first`, which should be random, so that a peer can tell a new channel from an
    /// earlier one.
    Channel(Mode mode, ChannelListener& listener, Seqno first);
    Channel(const Channel&) = delete;
    Channel& operator=(const Channel&) = delete;

    /// Whether parity is sent (it is at first, and again after every send reset), and for how long a short message
    /// waits for others to share its packet (0 at first; at most a second).
    void setOptions(bool sendsParity, int aggregationDelayMs);
    /// See RateControl::setRate.
    void setRate(int startKbps, int maxKbps) { _rate.setRate(startKbps, maxKbps); }

    /// Takes a datagram of the peer, and runs.
    void input(const Stream& datagram);
    /// Does all that is due. While it is running already, that run does the work and this one returns at once.
    void run();

    /// Closes the channel for good; the listener is not called again.
    void close();
    bool isClosed() const { return _closed; }

    /// Whether a nested run() has left work that is still to be done.
    bool wantsRun() const { return _runAgain; }
    /// Arrived packets wait for their acknowledgement.
    bool owesAck() const { return _recv.hasUnacknowledged(); }

    /// These three only while it is open. For the delays see SendWindow.
    Rates rates() const;
    int dataDelay() const { return _send->window().dataDelay(); }
    int ackDelay() const { return _send->window().ackDelay(); }

private:
    struct Arrival {
        Datagram datagram;
        Ticks time;
    };

    bool pass();
    void receive(Arrival& arrival);
    void restartSend();
    void discard();

    ChannelContext _context;
    ChannelRecv _recv;
    std::optional<ChannelSend> _send; ///< empty only once closed
    bool _hasRestarted = false;       ///< it is not the first
    RateControl _rate;
    std::deque<Arrival> _arrivals;
    bool _closed = false;
    bool _running = false;
    bool _runAgain = false;
};

} // namespace Common::channel
