#pragma once

#include "rtc/external/src/Client/core/ClientCore.h"
#include "rtc/external/src/Client/core/Timing.h"

namespace Client {

/// Watches for the cloud's signs of life, and gives some of our own: a connection on which nothing is sent shows no
/// loss.
class KeepAlive {
public:
    explicit KeepAlive(ClientCore& core) : _core(core) {}

    void setPeriod(int seconds);
    /// Returns the new count.
    int addMediaRefs(int delta) { return _mediaRefs += delta; }
    /// In the background the battery counts more than a login, unless there is a media session.
    bool isSparing() const { return _core.background && _mediaRefs == 0; }

    void noteSignOfLife() { _signOfLife.restart(); }
    /// As if there had been none for an hour.
    void forgetSignOfLife() { _signOfLife = Stopwatch::due(); }
    unsigned sinceSignOfLife() const { return _signOfLife.elapsed(); }
    bool hasExpired() const { return sinceSignOfLife() >= _timeout; }

    /// Asks those routers that haven't been asked anything for a while, unless it is sparing.
    void check(std::initializer_list<Handle<ObjectAgent>> routers);

private:
    void ask(const Handle<ObjectAgent>& router);

    ClientCore& _core;
    Stopwatch _signOfLife;
    unsigned _timeout = 360'000;
    int _mediaRefs = 0;
};

} // namespace Client
