#pragma once

#include "Common/ServerCall.h"

namespace peers {

/// Whose token a request came with. A router writes it into the call's parameters, over whatever the client put there.
struct Caller {
    Common::String userId;
    Common::String accountId; ///< as it logged in: "[username:ann@<domain>]"
    Common::String sessionId;
};

/// Only for the calls of an object behind the routers.
Caller callerOf(const Common::Handle<Common::ServerCall>& call);
void setCaller(const Common::Handle<Common::ServerCall>& call, const Caller& caller);

/// Empty when the call has no such parameter.
Common::String paramOf(const Common::Handle<Common::ServerCall>& call, const Common::String& key);

} // namespace peers
