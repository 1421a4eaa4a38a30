#pragma once

#include "rtc/external/src/Client/core/AccountSession.h"
#include "rtc/external/src/Client/core/Timing.h"

namespace Client {

/// Watches for the cloud's signs of life, and gives some of its own while there is media.
class KeepAlive {
public:
    KeepAlive(ClientCore& core, const AccountSession& session) : _core(core), _session(session) {}

    void setPeriod(int seconds);
    /// Returns the new count.
    int addMediaRefs(int delta) { return _mediaRefs += delta; }

    void noteSignOfLife() { _signOfLife.restart(); }
    /// As if there had been none for an hour.
    void forgetSignOfLife() { _signOfLife = Stopwatch::due(); }
    unsigned sinceSignOfLife() const { return _signOfLife.elapsed(); }
    bool hasExpired() const { return sinceSignOfLife() >= _timeout; }

    /// Needs an open session.
    void keepRouterBusy();

private:
    ClientCore& _core;
    const AccountSession& _session;
    Stopwatch _signOfLife;
    unsigned _timeout = 360'000;
    int _mediaRefs = 0;
};

} // namespace Client
