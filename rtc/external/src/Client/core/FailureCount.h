#pragma once

#include "rtc/external/src/Client/core/ClientCore.h"

namespace Client {

/// Counts the failures of one kind of call in a row. The third means that the login is not worth keeping.
class FailureCount {
public:
    /// `name` is for the log.
    FailureCount(ClientCore& core, const char* name) : _core(core), _name(name) {}

    /// Whether a failure says anything about the login: only while connected and in the foreground.
    bool applies() const { return !_core.background && _core.isConnected(); }
    bool isZero() const { return _count == 0; }
    void reset() { _count = 0; }

    void add() {
        if (++_count < Limit || !applies())
            return;
        logWarning(String(_name) + " over 3 times");
        _core.dropLogin();
    }

private:
    static constexpr int Limit = 3;

    ClientCore& _core;
    const char* const _name;
    int _count = 0;
};

} // namespace Client
