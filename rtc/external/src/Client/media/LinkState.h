#pragma once

#include "rtc/src/toolbox/Stopwatch.h"

#include <optional>

namespace Client {

/// The rules by which a session gets to a server and stays there. It has no lock and calls nobody: it says when a call
/// to the server is due, and is told how the call ended.
class LinkState {
public:
    enum class Phase {
        Away,
        Calling,
        Overtaken, ///< all connections have been closed since the call began, so its answer may tie none to the server
        Up,
        Renewing, ///< up, but nothing is heard, so the call goes over a new connection
        GivenUp,  ///< until the network changes
    };

    Phase phase() const { return _phase; }
    bool isUp() const { return _phase == Phase::Up || _phase == Phase::Renewing; }
    /// The server has the session already, so that a reconnect is enough.
    bool isKnown() const { return _known; }
    int tries() const { return _tries; }

    /// True when a call is to be made now; `succeed` or `fail` must follow. Earlier failures are forgiven while it
    /// `isEarly`. `silentMs` is the time since the server's last datagram, if there has been one.
    bool begin(bool isEarly, std::optional<int64_t> silentMs);
    /// False when the connection that carried the call isn't tied to the server, so that another call is due.
    bool succeed();
    void fail(bool isOfNetwork);

    /// The connection has ended, or the server takes no more datagrams from it.
    void lose();
    void onNetworkChanged();

private:
    bool isRenewalDue(std::optional<int64_t> silentMs);
    void losePatience();
    void rest(Phase phase, int64_t ms);

    static constexpr int64_t FirstPatienceMs = 6000;

    Phase _phase = Phase::Away;
    bool _known = false;
    int _tries = 0; ///< that have failed before the server had the session
    rtc::Stopwatch _resting;
    int64_t _restMs = 0; ///< what must pass before the next call
    int64_t _patienceMs = FirstPatienceMs;
};

} // namespace Client
