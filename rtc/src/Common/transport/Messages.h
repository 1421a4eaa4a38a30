#pragma once

#include "Common/Containers.h"
#include "Common/Stream.h"
#include "Common/String.h"

// The two messages of a call, in the binary form. The decoders throw an `Exception` for what they can't read.
namespace Common {

struct Request {
    int callId = 0; ///< unique among the pending calls of the connection that sends it
    StrStrMap callParams;
    String command;
    Stream params;
};

struct Reply {
    int callId = 0;
    int result = 0;
    Stream data;
};

Stream encodeRequest(int callId, const StrStrMap& callParams, const String& command, const Stream& params);
/// A parameter with an empty value counts as absent.
Request decodeRequest(const Stream& message);

Stream encodeReply(const Reply& reply);
Reply decodeReply(const Stream& message);

} // namespace Common
