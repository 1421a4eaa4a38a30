#pragma once

#include "Common/Exception.h"
#include "Common/Handle.h"
#include "Common/IputStream.h"
#include "Common/Stream.h"
#include "Common/String.h"

#include <utility>

// How a call ends. A result code has the outcome in its high half and the version that served the call in its low
// half. The reply of a failure holds two Strings: a location and a reason.
namespace Common {

enum Outcome : int {
    OutcomeDone = 0,
    OutcomeOtherVersion = 1, ///< the reply lists the versions that are served
    OutcomeRefused = 2,      ///< or the connection was lost: another endpoint may do
    OutcomeNoAdapter = 3,
    OutcomeRelocate = 4, ///< the object lives elsewhere
    OutcomeTimeout = 5,
    OutcomeException = 6,
};

constexpr int resultCode(Outcome outcome) {
    return outcome << 16;
}
constexpr int outcomeOf(int result) {
    return result >> 16;
}
constexpr bool isFailure(int result) {
    return outcomeOf(result) > OutcomeOtherVersion;
}
/// The request was not served here, and may be at another endpoint or adapter.
constexpr bool asksToTryElsewhere(int result) {
    return outcomeOf(result) >= OutcomeRefused && outcomeOf(result) <= OutcomeRelocate;
}

/// Takes the result of an asynchronous call: exactly once, with no lock of the framework held, on a processor thread
/// unless the call could not even be started. What it throws is logged.
class AgentAsync : public virtual Shared {
public:
    virtual void cmdResult(int result, const Handle<IputStream>& reply, const Handle<Shared>& userData) = 0;
};

/// A completion made of a function of (int result, const Handle<IputStream>& reply).
template <class Function>
Handle<AgentAsync> makeAsync(Function function) {
    struct Completion final : AgentAsync {
        explicit Completion(Function f) : function(std::move(f)) {}
        void cmdResult(int result, const Handle<IputStream>& reply, const Handle<Shared>&) override {
            function(result, reply);
        }
        Function function;
    };
    return makeHandle<Completion>(std::move(function));
}

/// The reply of a failure, and the failure that such a reply tells of (what can't be read of it stays empty).
Stream encodeFailure(const Exception& failure);
Exception decodeFailure(const Handle<IputStream>& reply);

/// Throws the failure that the result stands for, if it does; otherwise returns it.
int checkResult(int result, const Handle<IputStream>& reply);
/// Hands a result to a completion on this thread, and logs what that throws. A reply that can't be opened becomes
/// a failure.
void tellResult(AgentAsync& async, int result, const Stream& reply, const Handle<Shared>& userData) noexcept;
/// Hands a failure to a completion, if there is one, at once and on this thread.
void callAsyncException(const Handle<AgentAsync>& async, const Exception& failure, const Handle<Shared>& userData);

/// The reason that came with the last reply or failure that this thread has read.
String getLastReason();
void setLastReason(const String& reason);
void setExceptionReason(const Exception& failure);
/// Reads the optional reason at the end of a reply, and makes it this thread's last reason.
void readReason(const Handle<IputStream>& reply);

} // namespace Common
