#pragma once

#include "rtc/src/zos/ModuleLog.h"

#include <memory>
#include <mutex>

namespace rtc {

/// What most flat functions log when their module doesn't run.
inline constexpr const char* NotRunningText = "not init or in terminating";

/// The part of a ModuleCall that doesn't depend on the engine's type: the result and its log line.
class CallOutcome {
public:
    /// The result, with no line. ZOS_FAILED when the call was refused.
    int result() const { return _result; }

    /// Logs "<short name> <text>", as an error when the operation failed, and gives the result. A call that was
    /// refused has had its line.
    [[gnu::format(printf, 2, 3)]] int log(const char* format, ...) const;
    /// The same for a getter, whose failure reads "<short name> failed.".
    [[gnu::format(printf, 2, 3)]] int logValue(const char* format, ...) const;

    /// Whether the operation was run, whatever its result.
    bool hasRun() const { return _hasRun; }

protected:
    CallOutcome(const ModuleLog& log, const char* function) : _log(log), _function(function) {}

    const ModuleLog& _log;
    const char* const _function;
    int _result = ZOS_FAILED;
    bool _hasRun = false;
};

/// One call of a flat function, from the check that its module runs to the log line. It is written as one expression:
///
///     return module.enter()
///         .require(port != 0, "invalid port.")
///         .run([&](Engine& engine) { return engine.setRemotePort(id, port); })
///         .log("stream [%u] port %u.", id, port);
///
/// After a refusal the remaining steps do nothing. The arguments of `log` are evaluated after the operation.
template <class Engine>
class [[nodiscard]] ModuleCall : public CallOutcome {
public:
    ModuleCall(const ModuleLog& log, const char* function, std::recursive_mutex& mutex,
               const std::shared_ptr<Engine>& running, const char* notRunning)
        : CallOutcome(log, function), _lock(mutex), _engine(running) {
        if (!_engine)
            _log.debug("%s", notRunning);
    }

    /// Refuses the call, with the error "<full name> <complaint>", unless the condition holds.
    [[nodiscard]] ModuleCall& require(bool condition, const char* complaint) {
        if (_engine && !condition) {
            _log.error("%s %s", _function, complaint);
            _engine.reset();
        }
        return *this;
    }

    /// Runs `int operation(Engine&)` under the module's lock, and then releases that.
    template <class Operation>
    [[nodiscard]] const CallOutcome& run(Operation&& operation) {
        _hasRun = _engine != nullptr;
        if (_hasRun)
            _result = operation(*_engine);
        _engine.reset();
        _lock.unlock();
        return *this;
    }

    /// For a function that gives a value and logs nothing. A refused call gives the type's empty value.
    template <class Query>
    auto get(Query&& query) -> decltype(query(std::declval<Engine&>())) {
        if (!_engine)
            return {};
        return query(*_engine);
    }

private:
    std::unique_lock<std::recursive_mutex> _lock;
    std::shared_ptr<Engine> _engine;
};

// Words for a flag in a result line.

constexpr const char* enableOrDisable(bool flag) {
    return flag ? "enable" : "disable";
}

constexpr const char* startOrStop(bool flag) {
    return flag ? "start" : "stop";
}

} // namespace rtc
