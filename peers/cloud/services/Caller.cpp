#include "peers/cloud/services/Caller.h"

using namespace Common;

namespace peers {

Caller callerOf(const Handle<ServerCall>& call) {
    return {paramOf(call, "user"), paramOf(call, "account"), paramOf(call, "session")};
}

void setCaller(const Handle<ServerCall>& call, const Caller& caller) {
    call->getParams()->setParams(
        {{"user", caller.userId}, {"account", caller.accountId}, {"session", caller.sessionId}});
}

String paramOf(const Handle<ServerCall>& call, const String& key) {
    String value;
    call->getParams()->getParam(key, value);
    return value;
}

} // namespace peers
