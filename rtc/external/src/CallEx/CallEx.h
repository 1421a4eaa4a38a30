#pragma once

#include "Common/Containers.h"
#include "Common/Interface.h"

// One-to-one calls. All that a call carries besides its id and its peer travels in property maps.
// The misspelt names are those on the wire.
namespace CallEx {

using Common::String, Common::StrStrMap;

// The service, "#CallServerEx".
#define CALL_SERVER_EX_OPERATIONS(OP)                                                                                  \
    OP(create, (String peer, StrStrMap props), (long long callId))                                                     \
    OP(invite, (long long callId, String peer, StrStrMap props), ())                                                   \
    OP(release, (long long callId, StrStrMap props), ())                                                               \
    OP(replace, (long long callId, String peer, long long otherCallId, String otherPeer, StrStrMap props), ())         \
    OP(waitingAcception, (long long callId, StrStrMap props), ())                                                      \
    OP(accept, (long long callId, StrStrMap props), (StrStrMap answer))                                                \
    OP(inform, (long long callId, StrStrMap props), ())                                                                \
    OP(update, (long long callId, StrStrMap props), (StrStrMap answer))                                                \
    OP(retrieve, (long long callId), (StrStrMap props))
COMMON_INTERFACE(CallServerEx, CallEx, CALL_SERVER_EX_OPERATIONS);

// How the service tells a client what happens to a call. The client serves it under the name "CallClientEx".
#define CALL_CLIENT_EX_OPERATIONS(OP)                                                                                  \
    OP(onRefer, (long long callId, String peer, StrStrMap props), ())                                                  \
    OP(onInvited, (long long callId, String peer, StrStrMap props), ())                                                \
    OP(onReleased, (long long callId, StrStrMap props), ())                                                            \
    OP(onReplaced, (long long callId, String peer, long long otherCallId, String otherPeer, StrStrMap props), ())      \
    OP(onWaitingAcception, (long long callId, StrStrMap props), ())                                                    \
    OP(onAccepted, (long long callId, StrStrMap props), (StrStrMap answer))                                            \
    OP(onInformed, (long long callId, StrStrMap props), ())                                                            \
    OP(onUpdated, (long long callId, StrStrMap props), (StrStrMap answer))                                             \
    OP(onUpdatRequest, (long long callId, StrStrMap firstProps, StrStrMap secondProps), ())                            \
    OP(onUpdatResponse, (long long callId, StrStrMap firstProps, StrStrMap secondProps), ())
COMMON_INTERFACE(CallClientEx, CallEx, CALL_CLIENT_EX_OPERATIONS);
using CallClientExServerInterface = CallClientExServer;

} // namespace CallEx
