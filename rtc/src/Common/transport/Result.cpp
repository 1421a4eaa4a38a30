#include "Common/Result.h"

#include "Common/Log.h"
#include "Common/OputStream.h"

namespace Common {
namespace {

thread_local String lastReason;

/// Empty when the reply has none.
String readText(const Handle<IputStream>& reply) {
    String text;
    try {
        reply->read(text);
    } catch (const Exception&) {
    }
    return text;
}

} // namespace

Stream encodeFailure(const Exception& failure) {
    const auto out = OputStream::create();
    out->write(failure.location());
    out->write(failure.reason());
    return out->getStream();
}

Exception decodeFailure(const Handle<IputStream>& reply) {
    String location, reason;
    try {
        reply->read(location);
        reply->read(reason);
    } catch (const Exception&) {
    }
    return {reason, location};
}

int checkResult(int result, const Handle<IputStream>& reply) {
    if (isFailure(result))
        throw decodeFailure(reply);
    return result;
}

void callAsyncException(const Handle<AgentAsync>& async, const Exception& failure, const Handle<Shared>& userData) {
    if (async)
        tellResult(*async, resultCode(OutcomeException), encodeFailure(failure), userData);
}

void tellResult(AgentAsync& async, int result, const Stream& reply, const Handle<Shared>& userData) noexcept {
    Handle<IputStream> decoder;
    try {
        decoder = IputStream::create(reply);
    } catch (const Exception& failure) {
        result = resultCode(OutcomeException);
        decoder = IputStream::create(encodeFailure(failure));
    }
    guarded("AgentAsync::cmdResult", [&] { async.cmdResult(result, decoder, userData); });
}

String getLastReason() {
    return lastReason;
}

void setLastReason(const String& reason) {
    lastReason = reason;
}

void setExceptionReason(const Exception& failure) {
    lastReason = failure.reason();
}

void readReason(const Handle<IputStream>& reply) {
    lastReason = readText(reply);
}

} // namespace Common
