#include "rtc/src/Common/runtime/text/TextObjectAgentI.h"

#include "Common/Log.h"
#include "rtc/src/Common/runtime/agents/AgentBasics.h"
#include "rtc/src/Common/runtime/agents/AgentManagerI.h"
#include "rtc/src/Common/runtime/text/TextDispatcherI.h"
#include "rtc/src/Common/transport/EventManagerI.h"
#include "rtc/src/Common/transport/ServerCallI.h"

namespace Common {

TextObjectAgentI::TextObjectAgentI(const Handle<TextDispatcherI>& dispatcher, const String& objectId, int timeout)
    : _dispatcher(dispatcher), _objectId(objectId), _timeout(timeout), _lastCallTicks(getCurTicks()) {}

void TextObjectAgentI::setTimeout(int seconds) {
    _timeout = agentTimeout(seconds);
}

int TextObjectAgentI::callSync(const String& command, const Handle<OputStream>& request, Handle<IputStream>& reply,
                               const Handle<CallParams>& params) {
    const Handle<SyncAgentCall> waiter = makeHandle<SyncAgentCall>();
    callAsync(waiter, command, request, params, nullptr);
    return waiter->wait(reply);
}

void TextObjectAgentI::callAsync(const Handle<AgentAsync>& async, const String& command,
                                 const Handle<OputStream>& request, const Handle<CallParams>& params,
                                 const Handle<Shared>& userData) {
    _lastCallTicks = getCurTicks();
    const auto call = makeHandle<ServerCallI>(&_dispatcher->agents().events(), command, request->getStream(),
                                              mergeParams(_params, params), async, userData);
    _dispatcher->forward(call, command, _objectId, _timeout);
}

Handle<Connection> TextObjectAgentI::getConnection() {
    unsupported("getConnection");
    return nullptr;
}

bool TextObjectAgentI::setRouter(const Handle<ObjectAgent>&) {
    unsupported("setRouter");
    return false;
}

void TextObjectAgentI::unsupported(const char* operation) const {
    log(LogError, "Common", String("TextObjectAgentI::") + operation + " not support:" + _objectId);
}

} // namespace Common
